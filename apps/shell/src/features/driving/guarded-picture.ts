import type { ControlError } from "@ferrune/control"
import { type Frame, forEachEvent, type Page, type PageEvent } from "@ferrune/engine"
import { Effect, Option } from "effect"
import { guardReading, type MayRead } from "./may-read.ts"

const ANSWERS_WITHIN_MS = 1_000
/** Longer than any picture takes. */
const WATCHED_MS = 60_000
const TRIES_MORE = 2

/** A blank window belongs to the page that opened it, and takes over its address when that writes into it. */
const OWNER = 'location.protocol === "about:" ? origin : location.href'
/** A frame of a pixel only counts its visitors. */
const IS_SHOWN = "innerWidth > 1 && innerHeight > 1"
/** Settles once that is so, if only for a moment. */
const once = (condition: string) => `new Promise((done) => {
  const look = () => (${condition}) && done(true)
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
  const showing = yield* Effect.forkScoped(Effect.exit(frame.run(once(IS_SHOWN))), { startImmediately: true })
  // Once it answers, it is watched.
  yield* isShown(frame)
  return Effect.gen(function* () {
    const isStill = !frame.isDestroyed() && frame.document() === document
    const wasShown = !isStill || (yield* isShown(frame)) || showing.pollUnsafe() !== undefined
    return wasShown ? [url] : []
  })
})

/** Gives what has come to the page's frames since. */
const watchArrivals = Effect.fnUntraced(function* (page: Page) {
  const arrived: Array<Extract<PageEvent, { readonly _tag: "FrameNavigated" }>> = []
  const note = (event: PageEvent) => Effect.sync(() => event._tag === "FrameNavigated" && arrived.push(event))
  yield* Effect.forkScoped(forEachEvent(page.events, note, "A pictured page's event"), { startImmediately: true })
  return arrived
})

/** For as long as the picture takes. */
const veil = Effect.fnUntraced(function* (frame: Frame) {
  const set = (isVeiled: boolean) => Effect.ignore(frame.veil?.(isVeiled) ?? Effect.void)
  yield* Effect.acquireRelease(set(true), () => set(false))
  yield* Effect.ignore(Effect.timeout(frame.run(once(`!(${IS_SHOWN})`)), ANSWERS_WITHIN_MS))
})

/** A picture of the page, in which agents may read all that is shown. */
export type PictureGuard = <Picture, Failure>(
  page: Page,
  take: Effect.Effect<Picture, Failure>,
) => Effect.Effect<Picture, Failure | ControlError>

export const pictureGuard = (mayRead: MayRead): PictureGuard => {
  const mayShow: MayRead = (url) => mayRead(url, false)
  const guarded: PictureGuard = Effect.fnUntraced(function* (page, take) {
    const arrived = yield* watchArrivals(page)
    yield* guardReading(mayRead, yield* addressOf(page))
    const inner = page.frames().filter(({ isMain }) => !isMain)
    const closed = yield* Effect.filter(inner, (frame) => Effect.map(mayShow(frame.url()), (isOpen) => !isOpen))
    yield* Effect.forEach(closed, veil, { concurrency: "unbounded" })
    const watched = yield* Effect.forEach(inner, watchFrame, { concurrency: "unbounded" })
    const picture = yield* take
    const shown = yield* Effect.forEach(watched, (addresses) => addresses, { concurrency: "unbounded" })
    for (const url of shown.flat()) yield* guardReading(mayShow, url)
    for (const { url, mainFrame } of arrived) yield* guardReading(mainFrame ? mayRead : mayShow, url)
    return picture
  }, Effect.scoped)
  // Such a frame may have come only while the picture was taken.
  const isRefusal = (error: unknown) => (error as Partial<ControlError>).reason === "Denied"
  return (page, take) => Effect.retry(guarded(page, take), { times: TRIES_MORE, while: isRefusal })
}
