import type { Page, PageEvent } from "@ferrune/engine"
import type { NativePage, NativePageEvent } from "@ferrune/platform"
import { withoutCredentials } from "@ferrune/protocol"
import { Effect, Queue, Stream } from "effect"
import { frameOf } from "./frames.ts"

type RecordOf = (native: NativePage) => Page

/** Nothing beyond the engine needs the password in a page's address, and much of it is kept. */
const eventOf = (page: NativePage, event: NativePageEvent, recordOf: RecordOf): PageEvent => {
  switch (event._tag) {
    case "FrameNavigated": {
      const { url, mainFrame, frame, document } = event
      return {
        _tag: "FrameNavigated",
        url: withoutCredentials(url),
        mainFrame,
        frame: frameOf(page, frame, document),
      }
    }
    case "Navigated":
    case "NavigatedInPage":
      return { ...event, url: withoutCredentials(event.url) }
    case "FaviconsChanged":
      return {
        ...event,
        favicons: event.favicons.map(withoutCredentials),
        namedBy: withoutCredentials(event.namedBy),
      }
    case "OpenedWindow":
      return { _tag: "OpenedWindow", popup: recordOf(event.popup) }
    default:
      return event
  }
}

/** A page's events from the subscription on; `Destroyed` ends them, also for those who come too late. */
export const eventsOf = (page: NativePage, recordOf: RecordOf): Stream.Stream<PageEvent> =>
  Stream.callback<PageEvent>((queue) => {
    const tell = (event: PageEvent) => {
      Queue.offerUnsafe(queue, event)
      if (event._tag === "Destroyed") Queue.endUnsafe(queue)
    }
    if (page.isDestroyed) return Effect.sync(() => tell({ _tag: "Destroyed" }))
    return Effect.acquireRelease(
      Effect.sync(() => page.on("event", (event) => tell(eventOf(page, event, recordOf)))),
      (stop) => Effect.sync(stop),
    )
  })
