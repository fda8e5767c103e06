import { Context, type Stream } from "effect"
import type { Bounds, Point, Size } from "./geometry.ts"
import type { View } from "./view.ts"

export type WindowEvent = {
  readonly _tag:
    | "Maximized"
    | "Focused"
    | "Blurred"
    | "Minimized"
    | "Hidden"
    | "EnteredFullScreen"
    | "LeftFullScreen"
    | "Closed"
}

/** Whether a window's backdrop can turn translucent: at once, only in later windows, or never. */
export type Translucency = "Live" | "AfterRestart" | "Unsupported"

export interface WindowOptions {
  readonly size: Size
  readonly minimumSize: Size
  /** In the system's list of windows; the application's name when absent. */
  readonly title?: string
  readonly center?: boolean
  readonly fullScreenable?: boolean
  /** Where the macOS window buttons sit. */
  readonly buttons?: Point | undefined
  /** The interface draws its own window buttons. */
  readonly drawsButtons?: boolean
  readonly translucent?: boolean
}

export interface HostWindow {
  readonly events: Stream.Stream<WindowEvent>
  /** A close goes on only when every guard answers true. Guards are not asked while the application quits. */
  readonly guardClose: (guard: () => boolean) => void
  readonly beforeClose: (listener: () => void) => void
  readonly onResize: (listener: () => void) => void
  /** Puts the view at that place counted from the bottom, or on top; a view already in the window moves. */
  readonly addView: (view: View, index?: number) => void
  readonly removeView: (view: View) => void
  readonly views: () => ReadonlyArray<View>
  readonly contentSize: () => Size
  readonly contentBounds: () => Bounds
  readonly setContentBounds: (bounds: Bounds) => void
  readonly isMinimized: () => boolean
  readonly isFullScreen: () => boolean
  readonly setFullScreen: (fullScreen: boolean) => void
  readonly setButtonsVisible: (visible: boolean) => void
  readonly setTranslucent: (translucent: boolean) => void
  readonly translucency: () => Translucency
  /** Has it draw, also while other windows cover it, until the answer is called. */
  readonly keepDrawing: () => () => void
  /**
   * Shows a line above everything, also a page that fills the screen, until it is given another or null. It takes no
   * clicks.
   */
  readonly keepNotice?: (text: string | null) => void
  /** Settles once the user has typed nothing there for a second. */
  readonly whenKeysRest?: () => Promise<void>
  readonly minimize: () => void
  readonly toggleMaximized: () => void
  /** null removes it, "Indeterminate" shows a busy bar, a fraction from 0 to 1 that share. */
  readonly setProgress: (progress: number | "Indeterminate" | null) => void
  readonly show: () => void
  readonly showInactive: () => void
  /** Shows one that is hidden or minimised, even if that has only just happened. */
  readonly bringBack: () => Promise<void>
  readonly focus: () => void
  readonly activate: () => void
  readonly close: () => void
  readonly isDestroyed: () => boolean
  readonly isVisible: () => boolean
}

export class WindowHost extends Context.Service<
  WindowHost,
  {
    readonly hasFocus: () => boolean
    /** The window is not shown yet. */
    readonly createWindow: (options: WindowOptions) => HostWindow
    readonly focusedWindow: () => HostWindow | undefined
  }
>()("vesk/WindowHost") {}
