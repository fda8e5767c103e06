/*
 * Builds the importers for Chromium browsers, Arc and Arc's themes, and joins them into one
 * feature. They share a set of functions that look up the browser's state at the moment of each
 * call, so nothing here goes stale when another profile or overlay is shown. The Arc reader serves
 * twice: for its own importers, and to tell the Chromium reader where Arc keeps its profiles.
 */
import { randomUUID } from "node:crypto"
import { nextProfileIcon, nextProfileTheme, type Overlay, ProfileId } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Cores } from "../../core/cores.ts"
import { joinFeatures } from "../../core/feature.ts"
import { addThemes } from "../../core/profiles/themes.ts"
import type { ProfileRecord } from "../../core/state/records.ts"
import { urlOf } from "../../core/tabs/browser-model.ts"
import { makeArcImport, type NewProfile } from "./arc/arc-import.ts"
import { makeArcReader } from "./arc/arc-reader.ts"
import { makeArcThemes } from "./arc/arc-themes.ts"
import { type ChromiumHome, chromiumHomesOf } from "./chromium-homes.ts"
import { makeChromiumImport } from "./chromium-import.ts"
import { makeChromiumReader } from "./chromium-reader.ts"
import { placesFrom } from "./places.ts"

export type Around = Pick<Cores, "desktop" | "overlays" | "pictures" | "profiles" | "runFork" | "tabs" | "window">

/**
 * Holds a permit of profiles.starts for the whole run, because the lists of themes and profiles
 * are read and changed in separate steps.
 */
const profileMaker = (browser: Around) =>
  Effect.fnUntraced(function* ({ name, theme, icon }: NewProfile) {
    // The caller gets undefined instead of a profile while the window is being torn down.
    if (browser.window.tearingDown()) return undefined
    if (theme !== undefined) {
      // The theme is added before the profile starts, as the profile refers to it by id.
      browser.profiles.themes = addThemes(browser.profiles.themes, [theme])
      browser.profiles.saveThemes()
    }
    const { owner, ready } = yield* browser.profiles.start({
      id: ProfileId.make(randomUUID()),
      name,
      themeId: theme?.id ?? nextProfileTheme(browser.profiles.all.map(({ themeId }) => themeId)),
      icon: icon ?? nextProfileIcon(browser.profiles.all.map((profile) => profile.icon)),
    })
    // Waits for the end of the start but turns a failure into a plain value, so the profile is
    // saved and returned either way.
    yield* Effect.exit(ready)
    browser.profiles.save()
    browser.window.publish()
    return owner
  }, browser.profiles.starts.withPermit)

/** Imports from other browsers, into the profiles of this one. */
export const makeImports = (browser: Around) => {
  const { desktop } = browser
  const places = placesFrom(process.platform, desktop.path("home"), process.env)
  const arc = makeArcReader(places)
  // Looked up anew with each scan; without an Arc folder it adds no home.
  const arcHome = Effect.map(
    arc.directory,
    (folder): ReadonlyArray<ChromiumHome> =>
      folder === undefined ? [] : [{ browser: "Arc", folder: arc.userData(folder) }],
  )
  const around = {
    overlay: () => browser.overlays.shown,
    overlayExiting: () => browser.overlays.exiting,
    openOverlay: (next: Overlay) => browser.overlays.open(next),
    publish: browser.window.publish,
    runFork: browser.runFork,
    shownProfile: () => browser.profiles.shown,
    // Compares by identity, so a removed profile stays closed even if another record bears its id.
    isOpen: (profile: ProfileRecord) => !browser.window.tearingDown() && browser.profiles.all.includes(profile),
    // Ids in the order that have no tab add nothing to the set.
    addressesIn: (profile: ProfileRecord) =>
      new Set(profile.order.flatMap(({ id }) => browser.tabs.get(id) ?? []).map(urlOf)),
    addTabs: browser.tabs.addAsleep,
  }
  const chromiumImport = makeChromiumImport({
    ...around,
    reader: makeChromiumReader(Effect.map(arcHome, (home) => [...chromiumHomesOf(places), ...home])),
    changeHistory: browser.tabs.changeHistory,
  })
  const arcImport = makeArcImport({
    ...around,
    reader: arc,
    publicProfiles: browser.profiles.publicProfiles,
    makeProfile: profileMaker(browser),
    // Uses whichever profile is shown when an icon is asked for.
    iconUrl: (icon) => browser.pictures.iconUrl(icon, browser.profiles.shown),
  })
  const arcThemes = makeArcThemes({
    ...around,
    reader: arc,
    pickFile: (picker) => desktop.pickFile(browser.window.host, picker),
    tell: browser.window.ask,
    showSidebar: browser.window.showSidebar,
    // Merges into the themes present at the time of the call, not those from when the importer was
    // made.
    addThemes: (themes) => browser.profiles.changeThemes(addThemes(browser.profiles.themes, themes)),
  })
  return {
    ...joinFeatures([chromiumImport, arcImport, arcThemes]),
    // Stands after the spread, as rescan does, so these two take the place of whatever the joined
    // features hold under the same names.
    stop: () => {
      arcImport.stop()
      chromiumImport.stop()
    },
    // The Chromium sheet ignores this while its import runs, so a running import keeps its
    // progress.
    rescan: () => {
      arcImport.rescan()
      chromiumImport.rescan()
    },
  }
}
