/*
 * Draws a picture in a chosen style and gives back the encoded shot with a small preview. The
 * source pictures go into a hidden page as data URLs, where they are measured first, as the layout
 * depends on their size and palette. The composed document then replaces the measuring one in that
 * same page and is captured. A staged shot takes extra passes, in which earlier captures feed the
 * final drawing. Input that can't be drawn ends in a failure that tells the caller what to change.
 */
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { fail, type ImageFormat, MAX_PICTURE_BYTES, MAX_SHOT_BYTES, type StyledShot } from "@ferrune/control"
import type { Automation, Session } from "@ferrune/engine"
import { callOf } from "@ferrune/platform/script-call"
import { type ComposedShot, composeShot, isNamedBackground, POLICY, paletteOf, type ShotStyle } from "@ferrune/shots"
import { Clock, Effect, Schema, Semaphore } from "effect"
import { dataUrlOf } from "./data-address.ts"
import { PICTURED_SCRIPT } from "./document-scripts.ts"
import { openPicturePage, type PicturePage } from "./picture-page.ts"

export interface ShotRender {
  readonly session: Session
  readonly image: Uint8Array
  /** The picture's width in CSS pixels; null for its width in image pixels. */
  readonly points: number | null
  readonly backdrop: Uint8Array | null
  readonly style: ShotStyle
  readonly scale: number
  readonly format: ImageFormat
  readonly quality: number
  /** The pictured page was taller than was allowed. */
  readonly cut: boolean
}

const STAGE_SCRIPT = join(import.meta.dirname, "..", "..", "..", "..", "ui", "dist", "shot-stage.js")

/**
 * Used both for the sample asked of the page and for reading its pixels as a palette, so the two
 * agree.
 */
const SAMPLE = 96
const EDGE_ROWS = 3
const MAX_MEGAPIXELS = 48
const GLANCE = 48
const PREVIEW_SIDE = 1200
const PREVIEW_QUALITY = 82
const AUTO_SIZE = { width: 1600, height: 900 }
const MEGABYTE = 1024 * 1024
/** A longer message ends the connection to Chromium, and every page with it. */
const MAX_DOCUMENT = 95 * MEGABYTE
const MAX_QUOTED = 60
/** Without a graphics card a shot in space takes a while, but it never holds the others up for good. */
const DRAWING_DEADLINE = "4 minutes"
/**
 * Shorter than the deadline of the whole shot, so a stage that hangs can fail by itself first.
 */
const STAGE_DEADLINE_MS = 180_000

/**
 * Has to match what measurePage returns inside the page; the base64 texts become bytes here.
 */
const Measured = Schema.Union([
  Schema.Struct({ ok: Schema.Literal(false) }),
  Schema.Struct({
    ok: Schema.Literal(true),
    width: Schema.Int,
    height: Schema.Int,
    pixels: Schema.Uint8ArrayFromBase64,
    edge: Schema.Uint8ArrayFromBase64,
    backdrop: Schema.Boolean,
    paint: Schema.Boolean,
  }),
])
const Report = Schema.Struct({ passes: Schema.Int, ms: Schema.Int, drawnBy: Schema.String })

/**
 * A broken picture counts as ready too, so that measuring can say which one is unreadable.
 */
const PICTURES_READY =
  "Promise.all([...document.images].map((image) => image.decode().catch(() => {}))).then(() => true)"

/**
 * The ids are the ones measurePage looks up.
 */
const measuringDocument = (shot: string, backdrop: string | null) =>
  `<!doctype html><html><head>${POLICY}</head><body><img id="shot" src="${shot}">${backdrop === null ? "" : `<img id="backdrop" src="${backdrop}">`}</body></html>`

const picturesOf = Effect.fnUntraced(function* ({ image, backdrop }: ShotRender) {
  // Checked before encoding, as base64 adds a third: 20 MB becomes about 27 MB of text.
  if (Math.max(image.length, backdrop?.length ?? 0) > MAX_PICTURE_BYTES) {
    return yield* fail("Invalid", "A picture to style is at most 20 MB")
  }
  const shot = dataUrlOf(image)
  if (shot === undefined) return yield* fail("Invalid", "The picture to style is not a PNG, JPEG or WebP")
  // Null means that no picture was asked for, undefined that its format is unknown; only the
  // latter fails.
  const behind = backdrop === null ? null : dataUrlOf(backdrop)
  if (behind === undefined) return yield* fail("Invalid", "The background's picture is not a PNG, JPEG or WebP")
  return { shot, backdrop: behind }
})

/** Puts documents into the page, one after the other. */
const showerOf = ({ command, evaluate, frameId }: PicturePage) =>
  Effect.fnUntraced(function* (html: string) {
    if (html.length > MAX_DOCUMENT) {
      return yield* fail("Invalid", "The shot's pictures are too large to draw together: use smaller ones")
    }
    // Replaces the whole document, so whatever an earlier one held must have been read by now.
    yield* command("Page.setDocumentContent", { frameId: frameId(), html })
    yield* evaluate(PICTURES_READY, Schema.Boolean)
  })

const measure = Effect.fnUntraced(function* (
  { evaluate }: PicturePage,
  { style: { background }, backdrop, points }: ShotRender,
) {
  // A named background isn't CSS, so null is sent and the page skips its check.
  const paint = isNamedBackground(background) ? null : background
  const request = { sample: SAMPLE, edge: EDGE_ROWS, paint }
  const measured = yield* evaluate(callOf(PICTURED_SCRIPT, "measurePage", request), Measured)
  if (!measured.ok) return yield* fail("Invalid", "The picture to style could not be read as an image")
  if (!measured.paint) {
    const quoted = background.slice(0, MAX_QUOTED)
    return yield* fail("Invalid", `No background ${quoted}: CSS does not take it as a colour or gradient`)
  }
  if (backdrop !== null && !measured.backdrop) {
    return yield* fail("Invalid", "The background's picture could not be read as an image")
  }
  // Height follows the picture's ratio: 1600 by 1000 pixels at 800 points gives 800 by 500.
  const width = points ?? measured.width
  return {
    width,
    height: (measured.height * width) / measured.width,
    palette: paletteOf({ pixels: measured.pixels, edge: measured.edge, side: SAMPLE }),
  }
})

/** A small JPEG of the shot. */
const previewOf = (image: Uint8Array) =>
  Effect.promise(async () => {
    const { default: sharp } = await import("sharp")
    // Fits within the square and never grows: 3200 by 1800 becomes 1200 by 675. JPEG has no
    // transparency, so see-through parts turn white.
    const side = { width: PREVIEW_SIDE, height: PREVIEW_SIDE, fit: "inside", withoutEnlargement: true } as const
    return new Uint8Array(
      await sharp(image).resize(side).flatten({ background: "#fff" }).jpeg({ quality: PREVIEW_QUALITY }).toBuffer(),
    )
  })

export const makeStyledShots = (automation: Automation | undefined, stageScript = STAGE_SCRIPT) => {
  /** One shot at a time: a single one may take hundreds of megabytes. */
  const turn = Semaphore.makeUnsafe(1)

  // Draws the face alone, puts its capture into the shot's page, then runs the stage over that
  // page. The order matters: each step uses the picture made before it. The result stays in the
  // page for the caller to capture.
  const drawStage = Effect.fnUntraced(function* (
    picture: PicturePage,
    show: (html: string) => ReturnType<ReturnType<typeof showerOf>>,
    shot: Extract<ComposedShot, { kind: "staged" }>,
    scale: number,
  ) {
    const { face, spec } = shot
    yield* picture.setSize(face, face.scale)
    yield* show(face.html)
    const pictured = yield* picture.capture({ format: "png", fast: true }, "The shot's face")
    yield* picture.setSize(shot, scale)
    yield* show(shot.page(dataUrlOf(pictured.image) ?? ""))
    // For 1600 by 900 this is 48 / 1600 = 0.03, applied to the size as drawn, so a larger scale
    // gives a larger glance.
    const share = GLANCE / Math.max(shot.width, shot.height)
    const glance = yield* picture.capture({ format: "png", fast: true, share }, "The shot's background")
    const script = yield* Effect.tryPromise(() => readFile(stageScript, "utf8")).pipe(
      Effect.mapError(() => fail("NotAvailable", "Cannot draw the shot in space: this build has no stage")),
    )
    // The added true is the value the schema expects, whatever the script itself ends with; the
    // line break keeps it out of a closing line comment.
    yield* picture.evaluate(`${script}\n;true`, Schema.Boolean)
    const call = `veskStage(${JSON.stringify(spec)}, ${JSON.stringify(dataUrlOf(glance.image))})`
    yield* picture.evaluate(call, Report, STAGE_DEADLINE_MS, "the shot's stage")
  })

  const draw = Effect.fn("drawStyledShot")(function* (render: ShotRender) {
    // Read once the shot has its turn, so the time reported leaves out the wait for others.
    const start = yield* Clock.currentTimeMillis
    const { style, scale, format, quality, cut } = render
    const pictures = yield* picturesOf(render)
    // Only the page's first size; the composed shot sets its own before it is captured.
    const size = style.canvas === "auto" ? AUTO_SIZE : style.canvas
    const picture = yield* openPicturePage(automation, render.session, size, "Cannot draw the shot")
    const show = showerOf(picture)
    yield* show(measuringDocument(pictures.shot, pictures.backdrop))
    const shot = composeShot(style, yield* measure(picture, render), pictures, scale)

    const { width, height } = shot
    // Scale counts on both sides: 3840 by 2160 at 2 is about 33 megapixels and passes, at 3 about
    // 75 and is refused before any drawing.
    const megapixels = (width * height * scale ** 2) / 1_000_000
    if (megapixels > MAX_MEGAPIXELS) {
      const most = `and the most drawn is ${MAX_MEGAPIXELS}: lower scale or the canvas`
      return yield* fail("Invalid", `The shot would be ${Math.round(megapixels)} megapixels, ${most}`)
    }
    // Fully transparent instead of the browser's white, for the face and the glance as well as the
    // final capture, so it is set before them.
    const color = { r: 0, g: 0, b: 0, a: 0 }
    yield* picture.command("Emulation.setDefaultBackgroundColorOverride", { color })
    if (shot.kind === "staged") yield* drawStage(picture, show, shot, scale)
    else {
      yield* picture.setSize(shot, scale)
      yield* show(shot.html)
    }

    const { image } = yield* picture.capture({ format, quality }, "The shot")
    // Known only after encoding, since the size depends on the content and format.
    if (image.length > MAX_SHOT_BYTES) {
      const megabytes = Math.round(image.length / MEGABYTE)
      const advice = "use jpeg or webp, a lower scale, or less noise"
      return yield* fail(
        "Invalid",
        `The shot is ${megabytes} MB as ${format}, and the most given back is 40 MB: ${advice}`,
      )
    }
    const preview = yield* previewOf(image)
    return {
      image,
      format,
      width: Math.round(width * scale),
      height: Math.round(height * scale),
      preview,
      cut,
      ms: (yield* Clock.currentTimeMillis) - start,
    } satisfies StyledShot
  }, Effect.scoped)

  // The deadline sits inside the permit, so waiting in line doesn't use it up, and running out of
  // time frees the turn for the next shot.
  return (render: ShotRender) =>
    turn.withPermit(
      draw(render).pipe(
        Effect.timeoutOrElse({
          duration: DRAWING_DEADLINE,
          orElse: () => Effect.fail(fail("Timeout", "The shot took too long to draw: lower its scale or lens")),
        }),
      ),
    )
}
