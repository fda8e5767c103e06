import type { Bounds, Size } from "@ferrune/engine"
import type { DevToolsSession, SendOptions } from "../devtools.ts"
import { HOST_DOCUMENT, WITH_FILE } from "../shared/manifest.ts"

/** A window of Chromium's with a host document that isn't open yet. */
export interface WindowTarget {
  readonly targetId: string
  /** Of the content. */
  readonly bounds: Bounds
  /** It is a mere dot on the screen, and grows once its document has been painted. */
  readonly isDot: boolean
  /** Chromium has had no window before it. */
  readonly isFirst?: boolean
}

/** The width of the edge that Chromium keeps around our content to resize the window by. */
export const FRAME = 4

/** Content with its edge, as Chromium places windows. */
export const outerBounds = ({ x, y, width, height }: Bounds, frame: number) => ({
  left: Math.round(x - frame),
  top: Math.round(y - frame),
  width: Math.round(width + 2 * frame),
  height: Math.round(height + 2 * frame),
})

/** Where a window of this size lies in the middle of the first screen, and how much of the size fits there. */
export const centered = async (
  browser: DevToolsSession,
  { width, height }: Size,
  options?: SendOptions,
): Promise<Bounds> => {
  const { screenInfos } = await browser.send("Emulation.getScreenInfos", undefined, options)
  const screen = screenInfos.find(({ isPrimary }) => isPrimary) ?? screenInfos[0]
  if (screen === undefined) return { x: FRAME, y: FRAME, width, height }
  const fitting = {
    width: Math.min(width, screen.availWidth - 2 * FRAME),
    height: Math.min(height, screen.availHeight - 2 * FRAME),
  }
  return {
    x: screen.availLeft + Math.round((screen.availWidth - fitting.width) / 2),
    y: screen.availTop + Math.round((screen.availHeight - fitting.height) / 2),
    ...fitting,
  }
}

let lastWindow = 0

/**
 * With a size alone, the window lies in the middle of the screen. Chromium paints it white until its document has something to
 * show, which dazzles in a dark theme: such a window begins as a dot.
 */
export const createWindowTarget = async (
  browser: DevToolsSession,
  origin: string,
  place: Size | Bounds,
  isDot: boolean,
  /** It comes with the file that the first view shows. */
  hasFile = false,
): Promise<WindowTarget> => {
  const bounds = "x" in place ? place : await centered(browser, place)
  const url = `${origin}${HOST_DOCUMENT}?window=${++lastWindow}${hasFile ? WITH_FILE : ""}`
  // Chromium tells of the window before it is on the screen, and answers only when it is.
  const created = Promise.withResolvers<string>()
  const stop = browser.on("Target.targetCreated", ({ targetInfo }) => {
    if (targetInfo.url === url) created.resolve(targetInfo.targetId)
  })
  // In the background: while it is empty, its keys would be Chromium's.
  const answer = browser.send("Target.createTarget", {
    url,
    newWindow: true,
    background: true,
    ...outerBounds(isDot ? { ...bounds, width: 1, height: 1 } : bounds, FRAME),
  })
  answer.then(({ targetId }) => created.resolve(targetId), created.reject)
  return { targetId: await created.promise.finally(stop), bounds, isDot }
}
