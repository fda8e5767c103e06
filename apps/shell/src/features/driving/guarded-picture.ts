import type { ControlError } from "@ferrune/control"
import { forEachEvent, type Page, type PageEvent } from "@ferrune/engine"
import { Effect, Option } from "effect"
import { guardReading, type MayRead } from "./may-read.ts"

const ANSWERS_WITHIN_MS = 1_000

/** A blank window belongs to the page that opened it, and takes over its address when that writes into it. */
const OWNER = 'location.protocol === "about:" ? origin : location.href'

/** While it goes elsewhere, a page already has the address of that. */
const addressOf = Effect.fnUntraced(function* (page: Page) {
  const main = page.frames().find(({ isMain }) => isMain)
  const url = main?.url() || page.url()
  if (main === undefined || !url.startsWith("about:")) return url
  const owner = yield* Effect.option(Effect.timeout(main.run(OWNER), ANSWERS_WITHIN_MS))
  return String(Option.getOrElse(owner, () => url))
})

/** Gives the addresses that the page has gone to since. */
const watchArrivals = Effect.fnUntraced(function* (page: Page) {
  const arrived: Array<string> = []
  const note = (event: PageEvent) =>
    Effect.sync(() => event._tag === "FrameNavigated" && event.mainFrame && arrived.push(event.url))
  yield* Effect.forkScoped(forEachEvent(page.events, note, "A pictured page's event"), { startImmediately: true })
  return arrived
})

/** A picture of a page that agents may read. What its frames show counts as the page's own. */
export type PictureGuard = <Picture, Failure>(
  page: Page,
  take: Effect.Effect<Picture, Failure>,
) => Effect.Effect<Picture, Failure | ControlError>

export const pictureGuard = (mayRead: MayRead): PictureGuard =>
  Effect.fnUntraced(function* (page, take) {
    const arrived = yield* watchArrivals(page)
    yield* guardReading(mayRead, yield* addressOf(page))
    const picture = yield* take
    yield* Effect.forEach(arrived, (url) => guardReading(mayRead, url), { discard: true })
    return picture
  }, Effect.scoped)
