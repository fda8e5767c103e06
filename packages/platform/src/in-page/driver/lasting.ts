import type {} from "./driver.ts"

/** Chromium lets a frame that listens for its end last until it has heard of it, and its open dialog can still be answered. */
export const outlastRemoval = (): void => {
  if (window !== top) ferrune.listen(window, "pagehide", () => {})
}
