import { randomUUID } from "node:crypto"
import { nextProfileIcon, nextProfileTheme, ProfileId } from "@ferrune/protocol"
import { Effect } from "effect"
import type { BrowserContext } from "../../core/context.ts"
import { addThemes } from "../../core/profiles/themes.ts"
import type { ProfileRecord } from "../../core/state/records.ts"
import { makeArcImport, type NewProfile } from "./arc/arc-import.ts"
import { makeArcReader } from "./arc/arc-reader.ts"
import { makeArcThemes } from "./arc/arc-themes.ts"
import { type ChromiumHome, chromiumHomesOf } from "./chromium-homes.ts"
import { makeChromiumImport } from "./chromium-import.ts"
import { makeChromiumReader } from "./chromium-reader.ts"
import { knownAddresses } from "./known-addresses.ts"
import { placesFrom } from "./places.ts"

const profileMaker = (browser: BrowserContext) =>
  Effect.fnUntraced(function* ({ name, theme, icon }: NewProfile) {
    if (browser.tearingDown()) return undefined
    if (theme !== undefined) {
      browser.themes = addThemes(browser.themes, [theme])
      browser.saveThemes()
    }
    const { owner, ready } = yield* browser.startProfile({
      id: ProfileId.make(randomUUID()),
      name,
      themeId: theme?.id ?? nextProfileTheme(browser.profiles.map(({ themeId }) => themeId)),
      icon: icon ?? nextProfileIcon(browser.profiles.map((profile) => profile.icon)),
    })
    yield* Effect.exit(ready)
    browser.saveProfiles()
    browser.publish()
    return owner
  }, browser.profileStarts.withPermit)

/** Imports from other browsers, into the profiles of this one. */
export const importsOf = (browser: BrowserContext) => {
  const { desktop, window } = browser
  const places = placesFrom(process.platform, desktop.path("home"), process.env)
  const arc = makeArcReader(places)
  const arcHome = Effect.map(
    arc.directory,
    (folder): ReadonlyArray<ChromiumHome> =>
      folder === undefined ? [] : [{ browser: "Arc", folder: arc.userData(folder) }],
  )
  const around = {
    overlay: () => browser.overlays.shown,
    overlayExiting: () => browser.overlays.exiting,
    openOverlay: browser.overlays.open,
    publish: browser.publish,
    runFork: browser.runFork,
    shownProfile: () => browser.profile,
    isOpen: (profile: ProfileRecord) => !browser.tearingDown() && browser.profiles.includes(profile),
    addressesIn: (profile: ProfileRecord) => knownAddresses(browser, profile),
    addTabs: browser.addTabs,
  }
  const chromiumImport = makeChromiumImport({
    ...around,
    reader: makeChromiumReader(Effect.map(arcHome, (home) => [...chromiumHomesOf(places), ...home])),
    changeHistory: browser.changeHistory,
  })
  const arcImport = makeArcImport({
    ...around,
    reader: arc,
    publicProfiles: () => browser.profiles.filter((profile) => !profile.private),
    makeProfile: profileMaker(browser),
    iconUrl: (icon) => browser.pictures.iconUrl(icon, browser.profile),
  })
  return {
    chromium: chromiumImport,
    arc: arcImport,
    stopping: {
      commands: {
        StopImport: () => {
          arcImport.stop()
          chromiumImport.stop()
        },
      },
    },
    rescan: () => {
      arcImport.rescan()
      chromiumImport.rescan()
    },
    arcThemes: makeArcThemes({
      ...around,
      reader: arc,
      pickFile: (picker) => desktop.pickFile(window, picker),
      tell: (box) => desktop.ask(window, box),
      addThemes: (themes) => browser.changeThemes(addThemes(browser.themes, themes)),
    }),
  }
}
