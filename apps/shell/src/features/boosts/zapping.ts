import type { Page } from "@ferrune/engine"
import { callOf } from "@ferrune/platform/script-call"
import { Effect } from "effect"
import { PICKER_SCRIPT } from "./document-scripts.ts"
import { BOOSTS_WORLD, closeRemovedDialogs } from "./removed-dialogs.ts"

const pick = (page: Page) =>
  page.runIsolated(BOOSTS_WORLD, callOf(PICKER_SCRIPT, "pickElement"), 0).pipe(
    // The page went elsewhere, which ends the picking.
    Effect.catch(() => Effect.succeed(null)),
  )

/** Lets the user point at elements of a page, one after the other until Escape; `zap` hears of each. */
export const makeZapping = () => {
  const picking = new Set<Page>()

  const pickAll = Effect.fn("Boosts.zapElements")(function* (page: Page, zap: (selector: string) => void) {
    while (picking.has(page) && !page.isDestroyed()) {
      const selector = yield* pick(page)
      if (typeof selector !== "string" || selector === "") return
      zap(selector)
      yield* closeRemovedDialogs(page)
    }
  })

  return {
    start: (page: Page, zap: (selector: string) => void) =>
      Effect.suspend(() => {
        if (picking.has(page)) return Effect.void
        picking.add(page)
        return Effect.ensuring(
          pickAll(page, zap),
          Effect.sync(() => picking.delete(page)),
        )
      }),
    isOn: (page: Page) => picking.has(page),
    /** Whichever frame of the page has the keyboard. */
    stop: (page: Page) =>
      Effect.suspend(() => {
        picking.delete(page)
        return Effect.ignore(page.runIsolated(BOOSTS_WORLD, "globalThis.stopPicking?.()"))
      }),
  }
}
