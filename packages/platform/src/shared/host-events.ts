import type { HeardProbe, TypedKey } from "./keyboard/kept-keys.ts"
import type { KeyPress } from "./keyboard/pressed-key.ts"
import type { MenuTarget } from "./page-channels.ts"
import type { AppliedRule } from "./rules/applied-rule.ts"
import type { SeenRequest } from "./seen-request.ts"

interface FromFrame {
  readonly frame: string
}

/** What pages ask is answered under its id. */
interface FrameQuestion extends FromFrame {
  readonly id: number
}

/** A page's frame, or a view of the interface. */
export type KeyboardOwner = { readonly frame: string } | { readonly id: number }

/** What the host document says of its controlled frames. */
export interface FrameEvents {
  readonly "pages.aborted": FromFrame & AbortedLoad
  readonly "pages.audio": FromFrame & { readonly audible: boolean }
  readonly "pages.buried": FromFrame
  readonly "pages.cardPlaced": FromFrame & { readonly place: string }
  readonly "pages.close": FromFrame
  readonly "pages.dialogOpened": FromFrame & OpenedDialog
  /** The keyboard is no longer in what lies above the page: its user can be asked. */
  readonly "pages.dialogSeen": FromFrame & { readonly id: number }
  readonly "pages.dismissed": FromFrame
  readonly "pages.menu": FromFrame
  readonly "pages.permission": FrameQuestion & { readonly permission: string; readonly url: string }
  readonly "pages.pinched": FromFrame & { readonly factor: number; readonly x: number; readonly y: number }
  readonly "pages.signIn": FrameQuestion & SignInQuestion
  readonly "pages.suggestion": FromFrame & { readonly row: number }
  readonly "pages.window": FromFrame & OpenedWindow
}

/** What a host document tells the main process. */
export interface HostEvents extends FrameEvents {
  readonly open: null
  readonly "appearance.changed": Appearance
  readonly "boxes.shown": { readonly id: number }
  readonly "extensions.popupClosed": { readonly id: number }
  readonly "extensions.popupMenu": { readonly id: number; readonly target: MenuTarget }
  readonly "extensions.popupShown": { readonly id: number }
  readonly "floating.action": FloatingAction
  readonly "files.dragged": FileDrag
  readonly "frames.loaded": { readonly id: number; readonly isComplete: boolean }
  readonly "frames.started": { readonly id: number }
  /** The main process itself says who is given the keyboard. */
  readonly "keyboard.given": KeyboardOwner
  /** When the key of a shortcut for a field went down. */
  readonly "keyboard.expected": number
  readonly "keyboard.probe": HeardProbe
  readonly "keyboard.started": null
  readonly "keyboard.typed": TypedKey
  readonly "pages.loud": null
  readonly "requests.seen": ReadonlyArray<SeenRequest>
  readonly "rules.applied": ReadonlyArray<AppliedRule>
  readonly "rules.opened": FromFrame & { readonly extension: string; readonly url: string }
  /** One that lies beneath the interface for as long as it has nothing to show. */
  readonly "views.pressed": { readonly id: number }
  /** Its history has a new entry, which makes those before it useless. */
  readonly "window.entered": null
  /** Chromium has zoomed it with all that is in it. */
  readonly "window.zoomed": null
  /** The colour of the interface. */
  readonly "window.ground": string
  readonly "window.key": KeyPress
  /** The machine has a network again. */
  readonly "window.online": null
  readonly "window.pinched": null
  readonly "window.reading": WindowReading
}

/** What the system says of colours and motion. */
export interface Appearance {
  readonly isDark: boolean
  readonly isMotionReduced: boolean
}

/** What the user does in the floating window. It is left by "back to tab", and closed by its cross. */
export type FloatingAction = "play" | "pause" | "left" | "closed"

export type DisplayState = "normal" | "minimized" | "maximized" | "fullscreen"

/** What the window looks like from inside. The frame is the edge that Chromium draws to resize the window by. */
export interface WindowReading {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
  readonly frame: number
  readonly state: DisplayState
  /** Minimised, on another desktop, or hidden in the system's own way. */
  readonly isHidden: boolean
  readonly isFocused: boolean
}

export interface AbortedLoad {
  readonly url: string
  readonly code: number
  readonly reason: string
  readonly isMainFrame: boolean
}

/** Where a file of the interface is dragged. */
export interface FileDrag {
  /** That of the page under the pointer. */
  readonly frame?: string | undefined
  /** From its corner, in lengths of the window. */
  readonly x: number
  readonly y: number
  readonly isDropped: boolean
}

export interface OpenedDialog {
  readonly id: number
  readonly kind: PageDialog["kind"]
  readonly message: string
  readonly text: string
  readonly url: string
}

/** A window that a page opened, as the host document announces it. */
export interface OpenedWindow {
  readonly id: number
  readonly url: string
  readonly disposition: string
  readonly width: number
  readonly height: number
  /** On the screen, where the page said so. */
  readonly x?: number
  readonly y?: number
}

export interface PageDialog {
  /** `resend` is our own question, before a reload posts a form once more. */
  readonly kind: "alert" | "confirm" | "prompt" | "resend"
  readonly message: string
  readonly defaultText: string
  /** The address of the frame that asks. */
  readonly url: string
}

export interface SignInQuestion {
  readonly url: string
  readonly isProxy: boolean
  readonly realm: string
  readonly host: string
  readonly port: number
  readonly requestId: string
  readonly method: string
  /** In the words of extensions, such as "main_frame". */
  readonly type: string
}
