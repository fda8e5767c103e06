import { Schema } from "effect"

export const ToastKind = Schema.Literals([
  "OpeningChromium",
  "OpeningWebKit",
  "CopiedUrl",
  "CopiedMarkdownUrl",
  "CopiedScreenshot",
  "ClearedCache",
  "SentFeedback",
  "Zoomed",
])
export type ToastKind = typeof ToastKind.Type

export const Toast = Schema.Struct({ id: Schema.Int, kind: ToastKind, zoom: Schema.optionalKey(Schema.Int) })
export type Toast = typeof Toast.Type
