import type { HeardProbe, TypedKey } from "../keyboard/document/kept-keys.ts"
import type { KeyPress } from "../keyboard/shortcuts.ts"
import type { AbortedLoad } from "../page/navigation/page-navigation.ts"
import type { OpenedDialog } from "../page/windows/dialogs.ts"
import type { OpenedWindow } from "../page/windows/popups.ts"
import type { NativeSignInRequest } from "../session/session.ts"
import type { Appearance } from "./document/appearance.ts"
import type { FloatingAction } from "./document/floating-video.ts"
import type { AppliedRule } from "./document/rules/enforce.ts"
import type { SeenRequest } from "./document/rules/watch-requests.ts"
import type { WindowReading } from "./document/window.ts"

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
  readonly "pages.dialog": FromFrame & OpenedDialog
  readonly "pages.dismissed": FromFrame
  readonly "pages.menu": FromFrame
  readonly "pages.permission": FrameQuestion & { readonly permission: string; readonly url: string }
  readonly "pages.pinched": FromFrame & { readonly factor: number; readonly x: number; readonly y: number }
  readonly "pages.refusedNetwork": FromFrame & { readonly url: string }
  readonly "pages.signIn": FrameQuestion & Omit<NativeSignInRequest, "page">
  readonly "pages.suggestion": FromFrame & { readonly row: number }
  readonly "pages.window": FromFrame & OpenedWindow
}

/** What a host document tells the main process. */
export interface HostEvents extends FrameEvents {
  readonly open: null
  readonly "appearance.changed": Appearance
  readonly "extensions.popupClosed": { readonly id: number }
  readonly "extensions.popupShown": { readonly id: number }
  readonly "floating.action": FloatingAction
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
  /** The colour of the interface. */
  readonly "window.ground": string
  readonly "window.key": KeyPress
  readonly "window.pinched": null
  readonly "window.reading": WindowReading
}
