import type { ControlError } from "@ferrune/control"
import { type Frame, forEachEvent, type Page, type PageEvent } from "@ferrune/engine"
import { Effect, Option } from "effect"
import { guardReading, type MayRead } from "./may-read.ts"

const ANSWERS_WITHIN_MS = 1_000
/** Longer than any picture takes. */
const WATCHED_MS = 60_000

/** A blank window belongs to the page that opened it, and takes over its address when that writes into it. */
const OWNER = 'location.protocol === "about:" ? origin : location.href'
/** A frame of a pixel only counts its visitors. */
const IS_SHOWN = "innerWidth > 1 && innerHeight > 1"
/** Settles once the frame is shown, if only for a moment. */
const SHOWN = `new Promise((done) => {
  const look = () => ${IS_SHOWN} && done(true)
  addEventListener("resize", look, { signal: AbortSignal.timeout(${WATCHED_MS}) })
  look()
})`

/** One that doesn't answer may show anything. */
const isShown = (frame: Frame): Effect.Effect<boolean> =>
  frame
    .run(IS_SHOWN)
    .pipe(
      Effect.timeout(ANSWERS_WITHIN_MS),
      Effect.match({ onSuccess: (isLarge) => isLarge !== false, onFailure: () => true }),
    )

/** While it goes elsewhere, a page already has the address of that. */
const addressOf = Effect.fnUntraced(function* (page: Page) {
  const main = page.frames().find(({ isMain }) => isMain)
  const url = main?.url() || page.url()
  if (main === undefined || !url.startsWith("about:")) return url
  const owner = yield* Effect.option(Effect.timeout(main.run(OWNER), ANSWERS_WITHIN_MS))
  return String(Option.getOrElse(owner, () => url))
})

/** Gives what later tells the addresses that the frame has shown since. */
const watchFrame = Effect.fnUntraced(function* (frame: Frame) {
  const [url, document] = [frame.url(), frame.document()]
  const showing = yield* Effect.forkScoped(Effect.exit(frame.run(SHOWN)), { startImmediately: true })
  // Once it answers, it is watched.
  yield* isShown(frame)
  return Effect.gen(function* () {
    const isStill = !frame.isDestroyed() && frame.document() === document
    const wasShown = !isStill || (yield* isShown(frame)) || showing.pollUnsafe() !== undefined
    return wasShown ? [url] : []
  })
})

/** Gives the addresses that have come to the page's frames since. */
const watchArrivals = Effect.fnUntraced(function* (page: Page) {
  const arrived: Array<string> = []
  const note = (event: PageEvent) => Effect.sync(() => event._tag === "FrameNavigated" && arrived.push(event.url))
  yield* Effect.forkScoped(forEachEvent(page.events, note, "A pictured page's event"), { startImmediately: true })
  return arrived
})

/** A picture of the page, which is only given when agents may read all that was in it. */
export type PictureGuard = <Picture, Failure>(
  page: Page,
  take: Effect.Effect<Picture, Failure>,
) => Effect.Effect<Picture, Failure | ControlError>

export const pictureGuard = (mayRead: MayRead): PictureGuard =>
  Effect.fnUntraced(function* (page, take) {
    const arrived = yield* watchArrivals(page)
    const main = yield* addressOf(page)
    const inner = page.frames().filter(({ isMain }) => !isMain)
    const watched = yield* Effect.forEach(inner, watchFrame, { concurrency: "unbounded" })
    const picture = yield* take
    const shown = yield* Effect.forEach(watched, (addresses) => addresses, { concurrency: "unbounded" })
    const urls = new Set([main, ...shown.flat(), ...arrived])
    yield* Effect.forEach(urls, (url) => guardReading(mayRead, url), { discard: true })
    return picture
  }, Effect.scoped)
