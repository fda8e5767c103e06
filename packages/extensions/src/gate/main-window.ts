/*
 * Shows extensions a single window under a fixed id, lets them change it, and passes its focus and
 * size events on to them. The native window is looked up through the tabs on each use, and finding
 * a different one moves the listeners over to it. Describing, changing and refreshing all go
 * through that lookup, so events flow only after one of them has found a window.
 */
import type { NativeWindow } from "@ferrune/platform"
import { MAIN_WINDOW } from "../extension/window-id.ts"
import type { WholePartition } from "./whole-partition.ts"

export interface WindowPatch {
  readonly focused?: boolean
  readonly state?: "normal" | "minimized" | "maximized" | "fullscreen"
  readonly left?: number
  readonly top?: number
  readonly width?: number
  readonly height?: number
}

const NO_WINDOW = -1

/**
 * The first match wins: a window both minimized and maximized reads as "minimized", and no window
 * at all as "normal".
 */
const stateOf = (window: NativeWindow | undefined): string => {
  if (window?.isFullScreen) return "fullscreen"
  if (window?.isMinimized) return "minimized"
  return window?.isMaximized ? "maximized" : "normal"
}

const setState = (window: NativeWindow, state: NonNullable<WindowPatch["state"]>): void => {
  if (state === "minimized") window.minimize()
  else if (window.isMinimized) window.show()
  window.setFullScreen(state === "fullscreen")
  // Minimizing or going to full screen leaves the maximized setting as it was.
  if (state === "normal" || state === "maximized") window.setMaximized(state === "maximized")
}

/** The browser's window as extensions see it, and what they hear of it. */
export const followWindow = ({ tabs, isPrivate, all }: Pick<WholePartition, "tabs" | "isPrivate" | "all">) => {
  let known: NativeWindow | undefined
  let following: ReadonlyArray<() => void> = []
  const close = () => following.forEach((stop) => stop())
  /** A profile that isn't shown has no page in the window. */
  const mainWindow = (): NativeWindow | undefined => {
    // The active tab may have no page in a window, so any listed tab that has one will do.
    const found = tabs.active?.page.view.window ?? tabs.listed.find(({ page }) => page?.view.window)?.page?.view.window
    // When no tab leads to a window, the last known one stays, along with its listeners.
    if (found === undefined || found === known) return known
    // Without this, events of the former window would still reach extensions beside those of the
    // new one.
    close()
    known = found
    const tell = (event: string, value: unknown) => {
      for (const extension of all()) extension.tell(event, value)
    }
    following = [
      found.on("focused", () => tell("windows.onFocusChanged", MAIN_WINDOW)),
      found.on("blurred", () => tell("windows.onFocusChanged", NO_WINDOW)),
      found.on("resized", () => tell("windows.onBoundsChanged", describe())),
    ]
    return found
  }

  const describe = () => {
    const window = mainWindow()
    const bounds = window?.contentBounds
    return {
      id: MAIN_WINDOW,
      type: "normal",
      state: stateOf(window),
      alwaysOnTop: false,
      focused: window?.hasFocus ?? false,
      incognito: isPrivate,
      ...(bounds ? { left: bounds.x, top: bounds.y, width: bounds.width, height: bounds.height } : {}),
    }
  }

  const change = async ({ focused, state, left, top, width, height }: WindowPatch): Promise<void> => {
    const window = mainWindow()
    if (window === undefined) throw new Error(`No window with id: ${MAIN_WINDOW}.`)
    const { x, y, ...size } = window.contentBounds
    // Sides that aren't given keep their present value: left 100 on a window at 0, 0 of 800 by 600
    // gives 100, 0, 800, 600.
    const bounds = { x: left ?? x, y: top ?? y, width: width ?? size.width, height: height ?? size.height }
    const isMoved = [left, top, width, height].some((value) => typeof value === "number")
    // Checked before anything changes, so refused bounds leave state and focus untouched too.
    if (isMoved && !(await window.isSeenAt(bounds)))
      throw new Error("Invalid value for bounds. Bounds must be at least 50% within visible screen space.")
    if (state !== undefined) setState(window, state)
    if (isMoved) window.setContentBounds(bounds)
    if (focused) window.show()
  }

  // Refreshing is a lookup made only for its effect of following the window.
  return { describe, change, refresh: () => void mainWindow(), close }
}

export type MainWindow = ReturnType<typeof followWindow>
