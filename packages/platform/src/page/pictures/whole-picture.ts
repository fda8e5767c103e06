import type { Protocol } from "devtools-protocol"
import type { DevToolsSession } from "../../devtools.ts"
import { unlessGone } from "../../unless-gone.ts"
import type { ControlledFrame } from "../frames/controlled-frame.ts"
import type { NativePage } from "../page.ts"
import { runIsolated, whenDrawn } from "../scripts/frame-scripts.ts"
import { DRIVER_WORLD } from "../scripts/page-scripts.ts"

const DRAWN_WITHIN_MS = 2_000
const STILL_TIMEOUT_MS = 5_000
/** Of what is larger than Chromium draws in one piece, the rest would show its beginning again. */
const MOST_PIXELS = 16_384

interface Sizes {
  readonly density: number
  readonly width: number
  readonly height: number
}

const SIZES = "({ density: devicePixelRatio, width: document.documentElement.clientWidth, height: innerHeight })"

const run = ({ tree }: ControlledFrame, code: string): Promise<unknown> => runIsolated(tree.main, DRIVER_WORLD, code)

const whenPageDrawn = ({ tree }: ControlledFrame): Promise<unknown> => whenDrawn(tree.main, DRAWN_WITHIN_MS)

/** What the user sees of the page, to lie in its place. */
const stillOf = async ({ isInSight }: NativePage, session: DevToolsSession): Promise<string | undefined> => {
  if (!isInSight) return undefined
  const { data } = await session.send("Page.captureScreenshot", { format: "png" }, { timeout: STILL_TIMEOUT_MS })
  return `data:image/png;base64,${data}`
}

const putBack = async (frame: ControlledFrame, session: DevToolsSession): Promise<void> => {
  if (frame.isGone) return
  await unlessGone(frame.call("enlarge"))
  await whenPageDrawn(frame)
  await unlessGone(session.send("Emulation.clearDeviceMetricsOverride"))
  void whenPageDrawn(frame).then(() => frame.tell("removeStill"))
}

type Request = Protocol.Page.CaptureScreenshotRequest & { readonly clip: Protocol.Page.Viewport }

export const isBeyondView = (params: Protocol.Page.CaptureScreenshotRequest): params is Request =>
  params.captureBeyondViewport === true && params.clip !== undefined

const picture = async (
  page: NativePage,
  frame: ControlledFrame,
  session: DevToolsSession,
  { clip, ...params }: Request,
  timeout: number,
): Promise<unknown> => {
  const { density, width, height } = (await run(frame, SIZES)) as Sizes
  const most = Math.floor((MOST_PIXELS * page.zoom) / density)
  const size = { width: Math.min(most, clip.x + clip.width), height: Math.min(most, clip.y + clip.height) }
  const still = await stillOf(page, session)
  const kept = { width: Math.round(width * page.zoom), height: Math.round(height * page.zoom) }
  const metrics = { ...kept, deviceScaleFactor: 0, mobile: false, dontSetVisibleSize: true }
  try {
    if (still) {
      await frame.call("enlarge", { still })
      // From the next command on the page looks different.
      await frame.host.call("window.painted")
    }
    await session.send("Emulation.setDeviceMetricsOverride", metrics)
    await frame.call("enlarge", { size })
    await whenPageDrawn(frame)
    const whole = { ...clip, width: size.width - clip.x, height: size.height - clip.y }
    const request = { ...params, clip: whole, captureBeyondViewport: true }
    return await session.send("Page.captureScreenshot", request, { timeout })
  } finally {
    await putBack(frame, session)
  }
}

/** One picture at a time changes the size of a page. */
const turns = new WeakMap<ControlledFrame, Promise<unknown>>()

/**
 * Of a page in a window Chromium pictures only what the window shows, and repeats that. So the page's element is as large as
 * the picture for a moment, out of sight. The page itself keeps its size, and notices little.
 */
export const pictureWhole = (
  page: NativePage,
  session: DevToolsSession,
  request: Request,
  timeout: number,
): Promise<unknown> => {
  const { frame } = page
  if (frame === undefined) return Promise.reject(new Error("The page is closed"))
  const picturing = (turns.get(frame) ?? Promise.resolve()).then(() => picture(page, frame, session, request, timeout))
  turns.set(
    frame,
    picturing.catch(() => {}),
  )
  return picturing
}
