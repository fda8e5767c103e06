import type { PageEvent } from "@ferrune/engine"
import type { FrameDocument } from "./frames/frame-document.ts"
import type { PageFrame } from "./frames/frame-tree.ts"
import type { NativePage } from "./page.ts"

/** The engine's events; those of frames and pages carry ours. `Destroyed` comes last, and only when a page was really closed. */
export type NativePageEvent =
  | Exclude<PageEvent, { readonly _tag: "FrameNavigated" | "OpenedWindow" }>
  | {
      readonly _tag: "FrameNavigated"
      readonly url: string
      readonly mainFrame: boolean
      readonly frame: PageFrame
      readonly document: FrameDocument
    }
  | { readonly _tag: "OpenedWindow"; readonly popup: NativePage }
