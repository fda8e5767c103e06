import { join } from "node:path"
import { Effect } from "effect"
import type { BrowserContext } from "./browser/context.ts"
import { joinFeatures } from "./feature.ts"
import { makeHaptics } from "./haptics/haptics.ts"

/** Everything that the browser does beside tabs, profiles and the window: a folder for each, and its line in the list. */
export const makeFeatures = Effect.fnUntraced(function* (_browser: BrowserContext) {
  return joinFeatures([yield* makeHaptics(process.platform, join(import.meta.dirname, "haptics", "haptics"))])
})
