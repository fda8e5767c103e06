import {
  type AnswerOf,
  CANVASES,
  canvasOf,
  DEFAULT_DEVICES,
  DEVICES,
  type Device,
  fail,
  MAX_PICTURE_BYTES,
  type PayloadOf,
  presetOf,
} from "@ferrune/control"
import type { TabId } from "@ferrune/protocol"
import { type Pictured, styleOf } from "@ferrune/shots"
import { Effect } from "effect"
import { DEFAULT_TIMEOUT_MS } from "../../driving/page-driver.ts"
import { dataUrlOf } from "../../shots/data-address.ts"
import { type DeviceCapture, deviceNamed, kindOn, makeDevicePictures } from "../../shots/device-pictures.ts"
import { makeStyledShots, type ShotRender } from "../../shots/styled-shots.ts"
import type { Handlers, Means } from "./handler.ts"

const MIN_SIDE = 100
const MAX_SIDE = 4000
const MAX_HEIGHT = 6000
const SETTLE_MS = 300
const MEGABYTE = 1024 * 1024

const PRESETS = DEVICES.map(({ name }) => name).join(", ")
const CANVAS_NAMES = { names: Object.keys(CANVASES), find: canvasOf }
const PIECE: Pictured = { kind: "piece", url: "" }

type DevicesAsked = PayloadOf<"screenshot_devices">
type StyledAsked = PayloadOf<"screenshot_styled">
type Source = Pick<ShotRender, "image" | "points" | "cut"> & { readonly tab?: TabId | undefined }

const devicesOf = Effect.fnUntraced(function* ({ devices, sizes = [] }: DevicesAsked) {
  const names = devices ?? (sizes.length === 0 ? DEFAULT_DEVICES : [])
  const presets = yield* Effect.forEach(names, (name) => {
    const preset = presetOf(name)
    return preset ? Effect.succeed(preset) : Effect.fail(fail("Invalid", `No device ${name}: use ${PRESETS}, or sizes`))
  })
  const own = yield* Effect.forEach(sizes, ({ name, width, height, mobile = false }) => {
    const isSide = (side: number) => side >= MIN_SIDE && side <= MAX_SIDE
    return isSide(width) && isSide(height)
      ? Effect.succeed<Device>({ name: name ?? `${width}x${height}`, width, height, pixelRatio: 1, mobile })
      : Effect.fail(fail("Invalid", `A size is 100 to 4000 pixels a side, not ${width}×${height}`))
  })
  return [...presets, ...own]
})

const checkedLook = ({ backgroundImage: _, format: __, ...look }: StyledAsked, pictured: Pictured) => {
  const resolved = styleOf(look, pictured, CANVAS_NAMES)
  return resolved.ok ? Effect.succeed(resolved) : Effect.fail(fail("Invalid", resolved.problems))
}

/** Requests for pictures on devices and for pictures to share. */
export const pictureHandlers = ({ browser, driver, road, automation }: Means) => {
  const captureDevices = makeDevicePictures(automation)
  const drawShot = makeStyledShots(automation)

  /** A tab that is named, or whose page is meant, passes the guard as for any other request. */
  const pageAsked = Effect.fnUntraced(function* (
    { url, tab: asked }: { readonly url?: string | undefined; readonly tab?: TabId | undefined },
    client: number,
    request: "screenshot_devices" | "screenshot_styled",
  ) {
    const tab = url === undefined || asked !== undefined ? yield* road.enter(client, request, asked) : undefined
    if (url !== undefined) return { tab, url: yield* road.allowedUrl(url) }
    return { tab, url: (yield* road.tabContents(tab!)).url() }
  })

  const capture = (
    { wait, timeout }: { readonly wait?: number | undefined; readonly timeout?: number | undefined },
    { tab, url }: { readonly tab: TabId | undefined; readonly url: string },
    options: Pick<DeviceCapture, "devices" | "fullPage" | "format" | "quality" | "scale" | "maxHeight">,
  ) =>
    captureDevices({
      ...{ url, session: browser.sessionOf(tab), ...options },
      settleMs: wait ?? SETTLE_MS,
      timeoutMs: timeout ?? DEFAULT_TIMEOUT_MS,
      guard: road.guardPicture,
      guardSite: road.guardReading,
    })

  const ownPicture = Effect.fnUntraced(function* (asked: StyledAsked, image: Uint8Array) {
    if (asked.url !== undefined || asked.device !== undefined || asked.ref !== undefined || asked.fullPage === true) {
      return yield* fail("Invalid", "An image is styled as it is: leave out url, device, ref and fullPage")
    }
    return { source: { image, points: null, cut: false } satisfies Source, pictured: PIECE }
  })

  const tabPicture = Effect.fnUntraced(function* (asked: StyledAsked, client: number) {
    const tab = yield* road.enter(client, "screenshot_styled", asked.tab)
    const { ref = null, fullPage = false } = asked
    const { image, points } = yield* road.reading(tab, driver.screenshot(tab, fullPage, ref))
    if (image.length > MAX_PICTURE_BYTES) {
      const advice = `give the page's url instead, which pictures it more lightly${fullPage ? ", or leave out fullPage" : ""}`
      const size = Math.round(image.length / MEGABYTE)
      return yield* fail("Invalid", `The tab's picture is ${size} MB, more than a shot is styled from: ${advice}`)
    }
    const url = (yield* road.tabContents(tab)).url()
    const pictured: Pictured = { kind: ref === null ? "page" : "piece", url }
    return { source: { image, points, cut: false, tab } satisfies Source, pictured }
  })

  const devicePicture = Effect.fnUntraced(function* (asked: StyledAsked, client: number) {
    if (asked.ref !== undefined) {
      return yield* fail(
        "Invalid",
        "A ref names an element of the tab as it is: leave out url and device to picture it",
      )
    }
    const { device: name = "laptop", fullPage = false } = asked
    const device = deviceNamed(name)
    if (device === undefined) return yield* fail("Invalid", `No device ${name}: use ${PRESETS}, or WIDTHxHEIGHT`)
    const page = yield* pageAsked(asked, client, "screenshot_styled")
    const format = fullPage ? ({ format: "jpeg", quality: 95 } as const) : ({ format: "png", quality: 100 } as const)
    const options = { devices: [device], fullPage, ...format, scale: null, maxHeight: MAX_HEIGHT } as const
    const [shot] = yield* capture(asked, page, options)
    if (shot === undefined) return yield* fail("PageError", `${device.name} gave no picture`)
    const source: Source = { image: shot.image, points: device.width, cut: shot.cut, tab: page.tab }
    return { source, pictured: { kind: kindOn(device, fullPage), url: page.url } satisfies Pictured }
  })

  return {
    screenshot_devices: Effect.fnUntraced(function* (asked, client) {
      yield* road.enterBrowser(client, "screenshot_devices")
      const page = yield* pageAsked(asked, client, "screenshot_devices")
      const devices = yield* devicesOf(asked)
      const { fullPage = false, format = "jpeg", quality = 80, scale = 1, maxHeight = MAX_HEIGHT } = asked
      return yield* capture(asked, page, {
        ...{ devices, fullPage, format, maxHeight },
        quality: Math.min(100, Math.max(1, quality)),
        scale: scale === 0 ? null : scale,
      })
    }),

    screenshot_styled: Effect.fnUntraced(function* (asked, client): Effect.fn.Return<
      AnswerOf<"screenshot_styled">,
      ReturnType<typeof fail>
    > {
      yield* road.enterBrowser(client, "screenshot_styled")
      // A look that can't be had is refused before any page is pictured.
      yield* checkedLook(asked, PIECE)
      const { image, backgroundImage: backdrop = null, url, device, format = "png" } = asked
      if (backdrop !== null && dataUrlOf(backdrop) === undefined) {
        return yield* fail("Invalid", "The background's picture is not a PNG, JPEG or WebP")
      }
      const { source, pictured } = yield* image !== undefined
        ? ownPicture(asked, image)
        : url === undefined && device === undefined
          ? tabPicture(asked, client)
          : devicePicture(asked, client)
      const { tab, ...picture }: Source = source
      const { style, scale, quality } = yield* checkedLook(asked, pictured)
      return yield* drawShot({ ...picture, session: browser.sessionOf(tab), backdrop, style, scale, quality, format })
    }),
  } satisfies Partial<Handlers>
}
