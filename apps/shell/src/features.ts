import { Effect } from "effect"
import { boostsOf } from "./boosts/in-browser.ts"
import type { BrowserContext } from "./browser/context.ts"
import { wireImports } from "./browser/import-wiring.ts"
import { downloadsOf } from "./downloads/in-browser.ts"
import { joinFeatures } from "./feature.ts"
import { haptics } from "./haptics/in-browser.ts"
import { mediaOf } from "./media/in-browser.ts"
import { modsOf } from "./mods/in-browser.ts"
import { offlinePagesOf } from "./offline-pages/in-browser.ts"
import { permissionsOf } from "./permissions/in-browser.ts"
import { picturesOf } from "./pictures/in-browser.ts"

/**
 * Everything that the browser does beside tabs, profiles and the window: a folder for each, and its line in the list.
 * What the core asks of a feature by name stands before the list. A folder's `in-browser.ts` says what it needs.
 */
export const makeFeatures = Effect.fnUntraced(function* (browser: BrowserContext) {
  const downloads = yield* downloadsOf(browser)
  const media = mediaOf(browser)
  const imports = wireImports(browser)
  const permissions = permissionsOf(browser)
  const pictures = picturesOf(browser)
  const mods = modsOf(browser, (profile) => boosts.updatePages(profile))
  const boosts = boostsOf(browser, mods.viewsOf)
  const features = joinFeatures([
    downloads,
    media,
    permissions,
    pictures,
    mods,
    boosts,
    imports.chromium,
    imports.arc,
    imports.arcThemes,
    yield* haptics,
    offlinePagesOf(browser),
  ])
  return { features, downloads, media, permissions, pictures }
})
