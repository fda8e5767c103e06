import { type Device, type DeviceShot, type ImageFormat, presetOf } from "@ferrune/control"
import type { Automation, Session } from "@ferrune/engine"
import { callOf } from "@ferrune/platform/script-call"
import type { PictureKind } from "@ferrune/shots"
import { Clock, Effect, Option, Schema } from "effect"
import type { PictureGuard } from "../driving/guarded-picture.ts"
import { type GuardSite, guardingRequests } from "../driving/guarded-requests.ts"
import { decode, LayoutMetrics } from "../driving/protocol.ts"
import { PICTURED_SCRIPT } from "./document-scripts.ts"
import { LEAST_ZOOM, MOST_ZOOM, openPicturePage, type PicturePage, type Size } from "./picture-page.ts"

export interface DeviceCapture {
  readonly url: string
  readonly session: Session
  readonly devices: ReadonlyArray<Device>
  readonly fullPage: boolean
  readonly format: ImageFormat
  readonly quality: number
  /** Image pixels for each CSS pixel; null for the device's own ratio. */
  readonly scale: number | null
  readonly maxHeight: number
  readonly settleMs: number
  readonly timeoutMs: number
  /** The page may have led elsewhere. */
  readonly guard: PictureGuard
  /** For where the address leads. */
  readonly guardSite: GuardSite
}

const AT_ONCE = 6
const MAX_SURFACE_PX = 16_384
/** Chromium takes twenty bytes for each, and some pictures are drawn at the same time. */
const MAX_AREA_PX = 50_000_000
const FONTS_DEADLINE_MS = 2_000
const FONTS_READY = "Promise.resolve(document.fonts?.ready).then(() => true)"
const PICTURES_DEADLINE_MS = 3_000
const TOUCH_POINTS = 5
/** By then the page listens for its new size. */
const SCRIPT_START_MS = 50
const TABLET_SIDE = 600

/** What a picture of the page on that device is of, which decides the frame of a shot. */
export const kindOn = ({ mobile, width, height }: Device, fullPage: boolean): PictureKind => {
  if (!mobile) return "page"
  if (fullPage) return "piece"
  if (Math.min(width, height) >= TABLET_SIDE) return "tablet"
  return height > width ? "phone" : "piece"
}

const OWN_SIZE = /^(\d{3,4})\s*[x×]\s*(\d{3,4})$/
const MAX_SIDE = 4000

/** A preset, one of its other names, or a size such as "1024x768". */
export const deviceNamed = (name: string): Device | undefined => {
  const preset = presetOf(name)
  if (preset !== undefined) return preset
  const [, width, height] = (OWN_SIZE.exec(name.trim().toLowerCase()) ?? []).map(Number)
  if (width === undefined || height === undefined || Math.max(width, height) > MAX_SIDE) return undefined
  return { name: `${width}x${height}`, width, height, pixelRatio: 2, mobile: false }
}

const scaleOn = ({ width, height, pixelRatio }: Device, asked: number | null): number =>
  Math.min(Math.max(asked ?? pixelRatio, LEAST_ZOOM), MOST_ZOOM, Math.sqrt(MAX_AREA_PX / (width * height)))

const beDevice = Effect.fnUntraced(function* ({ command }: PicturePage, device: Device) {
  const { mobile, userAgent, width: screenWidth, height: screenHeight } = device
  if (userAgent !== undefined) yield* command("Emulation.setUserAgentOverride", { userAgent })
  // The page itself has the size of its element.
  const size = { width: 0, height: 0, deviceScaleFactor: 0, mobile: false }
  yield* command("Emulation.setDeviceMetricsOverride", { ...size, screenWidth, screenHeight })
  yield* command("Emulation.setScrollbarsHidden", { hidden: true })
  if (mobile) yield* command("Emulation.setTouchEmulationEnabled", { enabled: true, maxTouchPoints: TOUCH_POINTS })
})

/** Each load begins unmagnified. Gives whether the page came in time. */
const load = Effect.fnUntraced(function* (picture: PicturePage, url: string, size: Size, timeoutMs: number) {
  yield* picture.setSize(size, 1)
  const loaded = yield* Effect.timeoutOption(picture.page.loadAndWait(url), timeoutMs)
  yield* Effect.ignore(picture.evaluate(FONTS_READY, Schema.Boolean, FONTS_DEADLINE_MS))
  return Option.isSome(loaded)
})

/** A page that isn't made for phones is laid out wider there, which its scripts see from the start, and shown smaller. */
const loadOn = Effect.fnUntraced(function* (picture: PicturePage, device: Device, scale: number, asked: DeviceCapture) {
  const isLoaded = yield* load(picture, asked.url, device, asked.timeoutMs)
  const width = device.mobile
    ? yield* picture.evaluate(callOf(PICTURED_SCRIPT, "layoutWidth", device.width), Schema.Finite)
    : device.width
  const share = device.width / width
  const layout = { width, height: device.height / share }
  if (isLoaded && share !== 1) {
    const url = picture.page.url()
    // From its own address a page only goes to a place within itself.
    yield* picture.page.loadAndWait("about:blank")
    yield* load(picture, url, layout, asked.timeoutMs)
  }
  yield* picture.setSize(layout, scale * share)
  return share
})

/** As tall as the page's content, which stays as it was laid out for the device. Gives whether some of it is missing. */
const unroll = Effect.fnUntraced(function* (
  picture: PicturePage,
  device: Device,
  scale: number,
  share: number,
  maxHeight: number,
) {
  const answer = yield* picture.command("Page.getLayoutMetrics")
  const { cssContentSize } = yield* decode(LayoutMetrics, answer, "Page.getLayoutMetrics")
  const content = Math.round(cssContentSize.height * share)
  const surface = Math.min(MAX_SURFACE_PX, MAX_AREA_PX / (device.width * scale))
  const tallest = Math.min(maxHeight, Math.floor(surface / scale))
  const height = Math.max(device.height, Math.min(content, tallest))
  if (height > device.height) {
    const taller = picture.setSize({ width: device.width / share, height: height / share }, scale * share)
    const keeping = Effect.ignore(picture.evaluate(callOf(PICTURED_SCRIPT, "keepHeights"), Schema.Boolean))
    yield* Effect.all([keeping, Effect.delay(taller, SCRIPT_START_MS)], { concurrency: 2, discard: true })
  }
  return content > tallest
})

export const makeDevicePictures = (automation: Automation | undefined) => {
  const shoot = Effect.fn("shootDevice")(function* (capture: DeviceCapture, device: Device) {
    const { name } = device
    const scale = scaleOn(device, capture.scale)
    const picture = yield* openPicturePage(automation, capture.session, device, `Cannot emulate ${name}`)
    const start = yield* Clock.currentTimeMillis
    yield* beDevice(picture, device)
    const loading = guardingRequests(picture.page, capture.guardSite, loadOn(picture, device, scale, capture))
    let loaded = yield* loading
    while (loaded.isLate) loaded = yield* loading
    const share = loaded.value
    if (capture.settleMs > 0) yield* Effect.sleep(capture.settleMs)
    const cut = capture.fullPage && (yield* unroll(picture, device, scale, share, capture.maxHeight))

    const late = callOf(PICTURED_SCRIPT, "picturesLoaded", PICTURES_DEADLINE_MS)
    yield* Effect.ignore(picture.evaluate(late, Schema.Boolean, PICTURES_DEADLINE_MS + FONTS_DEADLINE_MS))

    const { format, quality } = capture
    const taken = picture.capture({ format, quality, fast: true }, name)
    const { image, width, height } = yield* capture.guard(picture.page, taken)
    const ms = (yield* Clock.currentTimeMillis) - start
    return { device: name, width, height, format, image, ms, cut } satisfies DeviceShot
  }, Effect.scoped)

  /** In the order of the devices; the first failure ends them all. */
  return (capture: DeviceCapture) =>
    Effect.forEach(capture.devices, (device) => shoot(capture, device), { concurrency: AT_ONCE })
}
