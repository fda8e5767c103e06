import type { View } from "@ferrune/engine"
import { Effect, Option, Stream } from "effect"

/** Whether the page's first load succeeds. */
export const loads = ({ page }: View, url: string): Effect.Effect<boolean> => {
  let isThere = false
  const outcome = page.events.pipe(
    Stream.tap((event) =>
      Effect.sync(() => {
        isThere ||= event._tag === "Navigated"
      }),
    ),
    Stream.filter((event) => event._tag === "FinishedLoad" || (event._tag === "LoadFailed" && event.mainFrame)),
    Stream.runHead,
    Effect.map(Option.getOrUndefined),
    // A page that is there has only failed to go elsewhere, and may never finish.
    Effect.map((end) => end?._tag === "FinishedLoad" || (end?._tag === "LoadFailed" && end.aborted && isThere)),
  )
  const start = Effect.sync(() => page.load(url))
  return Effect.map(Effect.all([outcome, start], { concurrency: "unbounded" }), ([isLoaded]) => isLoaded)
}
