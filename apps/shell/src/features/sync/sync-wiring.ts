import { join } from "node:path"
import { type AgencyReply, Channel, type SyncStatus } from "@ferrune/protocol"
import { Effect } from "effect"
import type { BrowserContext } from "../../core/context.ts"
import { profilesText } from "../../core/profiles/profiles.ts"
import { PROFILES_FILE, type ProfileMeta } from "../../core/profiles/saved-profiles.ts"
import { addThemes, normalize, savedThemes } from "../../core/profiles/themes.ts"
import { savedLayout } from "../../core/storage/saved-layout.ts"
import { savedRaded } from "../../core/storage/saved-settings.ts"
import { makeSync, type Sync } from "./controller.ts"
import type { Restored } from "./exchange.ts"
import type { Synced } from "./model.ts"
import { applySidebar } from "./sidebar.ts"

const applyRadedPreferences = (browser: BrowserContext, { radedPreferences }: Synced) => {
  for (const [id, preferences] of radedPreferences) {
    const value = JSON.stringify(preferences)
    if (value === JSON.stringify(browser.radedPreferences.get(id))) continue
    browser.radedPreferences.set(id, preferences)
    const reply: AgencyReply = { id: "radedPreferences", ok: true, message: id, value }
    if (id === browser.profile.id) browser.ui.page.send(Channel.agencyReply, reply)
  }
}

const applyProfiles = (browser: BrowserContext, { metas, sidebars }: Synced) => {
  const wasHome = browser.profile.activeTabId === null
  for (const { id, name, icon, themeId } of metas) {
    const owner = browser.profileOf(id)
    if (owner === undefined || owner.private) continue
    Object.assign(owner, { name, icon, themeId })
    const add = (url: string) => browser.addTab(owner, "Pinned", { url })
    browser.arrange(owner, applySidebar(owner, browser.tabs, sidebars.get(id), add))
  }
  // The store has made a tab active, in the middle of whatever the user did there.
  if (wasHome) browser.profile.dispatch({ _tag: "Home" })
  browser.showTabs()
}

const applyThemes = (browser: BrowserContext, { themes }: Synced) => {
  const kept = browser.themes.themes.filter((own) => themes.some(({ id }) => id === own.id))
  browser.themes = normalize(addThemes({ themeId: browser.profile.themeId, themes: kept }, themes))
}

const apply = (browser: BrowserContext, synced: Synced) => {
  const { addressBar, confirmQuit } = synced.prefs
  applyRadedPreferences(browser, synced)
  applyProfiles(browser, synced)
  applyThemes(browser, synced)
  if (addressBar !== undefined) browser.setAddressBar(addressBar)
  if (confirmQuit !== undefined) browser.changeLayout({ confirmQuit })
  browser.publish()
}

const persist = Effect.fnUntraced(function* (browser: BrowserContext) {
  const save = (name: string, text: string) => browser.storage.save(join(browser.userData, name), text)
  const written = yield* Effect.all([
    save(savedRaded.name, savedRaded.write([...browser.radedPreferences])),
    save(PROFILES_FILE, profilesText(browser)),
    save(savedThemes.name, savedThemes.write(browser.themes)),
    save(savedLayout.name, savedLayout.write(browser.prefs)),
    browser.persistence.checkpoint,
  ])
  return written.every(Boolean)
})

const addProfile = Effect.fnUntraced(function* (browser: BrowserContext, meta: ProfileMeta) {
  const { owner, ready } = yield* browser.startProfile(meta)
  // Should the exchange fail after this, the next start must know whose folder that is.
  browser.saveProfiles()
  yield* Effect.forkIn(ready, owner.scope)
})

const tell = (browser: BrowserContext, status: SyncStatus) => {
  const before = browser.syncStatus
  browser.syncStatus = status
  const isNews = status.connected !== before?.connected || (status.problem === null) !== (before.problem === null)
  if (isNews || browser.overlays.shown?._tag === "Settings") browser.publish()
}

/** Lets sync read and change the profiles, pins, themes and settings. */
export const wireSync = (browser: BrowserContext, restored: Restored): Effect.Effect<Sync> =>
  makeSync({
    root: browser.userData,
    restored,
    available: () => !browser.profile.private && !browser.tearingDown(),
    model: () => ({
      profiles: browser.profiles,
      tabs: browser.tabs,
      themes: browser.themes.themes,
      prefs: browser.prefs,
      orbit: browser.radedPreferences,
    }),
    addProfile: (meta) => browser.profileStarts.withPermit(addProfile(browser, meta)),
    apply: (synced) => apply(browser, synced),
    persist: Effect.suspend(() => persist(browser)),
    publish: (status) => tell(browser, status),
  })
