import type { View } from "@ferrune/engine"
import { Effect, Option, Stream } from "effect"

/** Whether the page's first load succeeds. */
export const loads = ({ page }: View, url: string): Effect.Effect<boolean> => {
  const outcome = page.events.pipe(
    Stream.filter((event) => event._tag === "FinishedLoad" || (event._tag === "LoadFailed" && event.mainFrame)),
    Stream.runHead,
    Effect.map((first) => Option.getOrUndefined(first)?._tag === "FinishedLoad"),
  )
  const start = Effect.sync(() => page.load(url))
  return Effect.map(Effect.all([outcome, start], { concurrency: "unbounded" }), ([isLoaded]) => isLoaded)
}
