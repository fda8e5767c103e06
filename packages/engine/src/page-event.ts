import type { Frame, Page } from "./page.ts"

export interface ContextMenuRequest {
  readonly x: number
  readonly y: number
  /** Texts are empty when there is nothing of their kind under the pointer. */
  readonly linkUrl: string
  readonly sourceUrl: string
  readonly image: boolean
  readonly editable: boolean
  readonly misspelledWord: string
  readonly suggestions: ReadonlyArray<string>
  readonly selection: string
}

export type PageEvent =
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
      readonly frame?: Frame | undefined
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
  /** `namedBy` is the address of the document, which the page may have left by the time that this is heard. */
  | { readonly _tag: "FaviconsChanged"; readonly favicons: ReadonlyArray<string>; readonly namedBy: string }
  | {
      readonly _tag: "FoundInPage"
      readonly requestId: number
      readonly matches: number
      readonly active: number
    }
  | { readonly _tag: "ContextMenu"; readonly request: ContextMenuRequest }
  | { readonly _tag: "OpenedWindow"; readonly popup: Page }
  | { readonly _tag: "MouseDown" }
  | { readonly _tag: "Focused" }
  /** The page wants to come forward, and its user did something to that end. */
  | { readonly _tag: "Summoned" }
  /** By one step, with the wheel over the page. */
  | { readonly _tag: "ZoomedByWheel" }
  | { readonly _tag: "EnteredFullScreen" }
  | { readonly _tag: "LeftFullScreen" }
