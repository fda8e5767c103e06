/*
 * Gives a toast its glyph and words, looked up by kind except for zoom, whose text is built from
 * the toast's number.
 */
import type { Glyph } from "@ferrune/interface/kit"
import type { Toast } from "@ferrune/protocol"

type Notice = { readonly glyph: Glyph; readonly text: string }

/**
 * A kind added to the protocol fails to type-check until it has a notice here.
 */
const NOTICES: Readonly<Record<Exclude<Toast["kind"], "Zoomed">, Notice>> = {
  OpeningChromium: { glyph: "expand", text: "Opening in Chromium…" },
  OpeningWebKit: { glyph: "expand", text: "Opening in WebKit…" },
  CopiedUrl: { glyph: "link", text: "Copied URL" },
  CopiedMarkdownUrl: { glyph: "link", text: "Copied URL as Markdown" },
  CopiedScreenshot: { glyph: "camera", text: "Copied and Saved Screenshot" },
  ClearedCache: { glyph: "clear", text: "Cleared Cache" },
  SentFeedback: { glyph: "chat", text: "Thanks, Feedback Sent" },
}

export const toastContent = ({ kind, zoom = 100 }: Toast): Notice =>
  kind === "Zoomed" ? { glyph: "zoom", text: `${zoom}%` } : NOTICES[kind]
