import { emit, register } from "./registry.ts"

/** A page is about to fill the screen. */
export const enterFullScreen = (): void => {
  if (document.fullscreenElement === null) emit("fullScreen.enter", undefined)
}

/** Chromium, as it runs here, never takes a window out of full screen by itself. */
export const leaveFullScreen = (): void => {
  if (document.fullscreenElement !== null) emit("fullScreen.leave", undefined)
}

register({ "fullScreen.exit": () => document.exitFullscreen() })
