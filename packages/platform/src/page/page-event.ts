import type { ContextMenuRequest } from "@ferrune/engine"
import type { PageFrame } from "./frames/frame-tree.ts"
import type { NativePage } from "./page.ts"

export type NativePageEvent =
  /** Always the last one, and only of a page that was really closed. */
  | { readonly _tag: "Destroyed" }
  | { readonly _tag: "StartedLoading" }
  | { readonly _tag: "StoppedLoading" }
  | { readonly _tag: "FinishedLoad" }
  | { readonly _tag: "DomReady" }
  | { readonly _tag: "TitleChanged"; readonly title: string; readonly explicit: boolean }
  | { readonly _tag: "Navigated"; readonly url: string }
  | { readonly _tag: "NavigatedInPage"; readonly url: string; readonly mainFrame: boolean }
  | { readonly _tag: "StartedNavigation"; readonly mainFrame: boolean; readonly sameDocument: boolean }
  | {
      readonly _tag: "FrameNavigated"
      readonly url: string
      readonly mainFrame: boolean
      readonly frame: PageFrame
      /** Settles when this very document has been parsed, or left before that. */
      readonly ready: Promise<void>
    }
  | {
      readonly _tag: "LoadFailed"
      readonly code: number
      readonly description: string
      readonly mainFrame: boolean
      readonly aborted: boolean
    }
  | { readonly _tag: "RendererGone"; readonly crashed: boolean }
  | { readonly _tag: "Unresponsive" }
  | { readonly _tag: "Responsive" }
  | { readonly _tag: "AudioChanged"; readonly audible: boolean }
  | { readonly _tag: "FaviconsChanged"; readonly favicons: ReadonlyArray<string>; readonly namedBy: string }
  | { readonly _tag: "FoundInPage"; readonly requestId: number; readonly matches: number; readonly active: number }
  | { readonly _tag: "ContextMenu"; readonly request: ContextMenuRequest }
  | { readonly _tag: "OpenedWindow"; readonly popup: NativePage }
  | { readonly _tag: "MouseDown" }
  | { readonly _tag: "Focused" }
  /** The page wants to come forward, and its user did something to that end. */
  | { readonly _tag: "Summoned" }
  | { readonly _tag: "EnteredFullScreen" }
  | { readonly _tag: "LeftFullScreen" }
