import { join } from "node:path"
import { type AgencyReply, Channel, SyncRequest, type SyncStatus } from "@ferrune/protocol"
import { Effect, Option, Schema } from "effect"
import type { Cores } from "../../core/cores.ts"
import { PROFILES_FILE, type ProfileMeta } from "../../core/profiles/saved-profiles.ts"
import { addThemes, normalize, savedThemes } from "../../core/profiles/themes.ts"
import { listenerOf } from "../../core/state/channels.ts"
import { savedLayout } from "../../core/storage/saved-layout.ts"
import { savedRaded } from "../../core/storage/saved-settings.ts"
import { makeSync, type Sync } from "./controller.ts"
import type { Restored } from "./losses.ts"
import type { Synced } from "./model.ts"
import { applySidebar } from "./sidebar.ts"

type Around = Pick<
  Cores,
  "overlays" | "persistence" | "profiles" | "runFork" | "storage" | "tabs" | "uiHost" | "userData" | "window"
>

const decodeSyncRequest = Schema.decodeUnknownOption(SyncRequest)

const applyRadedPreferences = (browser: Around, { radedPreferences }: Synced) => {
  for (const [id, preferences] of radedPreferences) {
    const value = JSON.stringify(preferences)
    if (value === JSON.stringify(browser.profiles.radedPreferences.get(id))) continue
    browser.profiles.radedPreferences.set(id, preferences)
    const reply: AgencyReply = { id: "radedPreferences", ok: true, message: id, value }
    if (id === browser.profiles.shown.id) browser.window.ui.page.send(Channel.agencyReply, reply)
  }
}

const applyProfiles = (browser: Around, { metas, sidebars }: Synced) => {
  for (const { id, name, icon, themeId } of metas) {
    const owner = browser.profiles.get(id)
    if (owner === undefined || owner.private) continue
    Object.assign(owner, { name, icon, themeId })
    const add = (url: string) => browser.tabs.add(owner, "Pinned", { url })
    browser.tabs.arrange(owner, applySidebar(owner, browser.tabs.all, sidebars.get(id), add))
  }
  browser.window.showTabs()
}

const applyThemes = (browser: Around, { themes }: Synced) => {
  const kept = browser.profiles.themes.themes.filter((own) => themes.some(({ id }) => id === own.id))
  browser.profiles.themes = normalize(addThemes({ themeId: browser.profiles.shown.themeId, themes: kept }, themes))
}

const apply = (browser: Around, synced: Synced) => {
  const { addressBar, confirmQuit } = synced.prefs
  applyRadedPreferences(browser, synced)
  applyProfiles(browser, synced)
  applyThemes(browser, synced)
  if (addressBar !== undefined) browser.window.setAddressBar(addressBar)
  if (confirmQuit !== undefined) browser.window.changeLayout({ confirmQuit })
  browser.window.publish()
}

const persist = Effect.fnUntraced(function* (browser: Around) {
  const save = (name: string, text: string) => browser.storage.save(join(browser.userData, name), text)
  const written = yield* Effect.all([
    save(savedRaded.name, savedRaded.write([...browser.profiles.radedPreferences])),
    save(PROFILES_FILE, browser.profiles.text()),
    save(savedThemes.name, savedThemes.write(browser.profiles.themes)),
    save(savedLayout.name, savedLayout.write(browser.window.prefs)),
    browser.persistence.checkpoint,
  ])
  return written.every(Boolean)
})

const addProfile = Effect.fnUntraced(function* (browser: Around, meta: ProfileMeta) {
  const { owner, ready } = yield* browser.profiles.start(meta)
  yield* browser.persistence.restore(owner)
  // Should the exchange fail after this, the next start must know whose folder that is.
  browser.profiles.save()
  yield* Effect.forkIn(ready, owner.scope)
})

const tell = (browser: Around, status: SyncStatus) => {
  const before = browser.profiles.syncStatus
  browser.profiles.syncStatus = status
  const isNews = status.connected !== before?.connected || (status.problem === null) !== (before.problem === null)
  if (isNews || browser.overlays.shown?._tag === "Settings") browser.window.publish()
}

/** Lets sync read and change the profiles, pins, themes and settings. */
export const wireSync = (browser: Around, restored: Restored): Effect.Effect<Sync> =>
  makeSync({
    root: browser.userData,
    storage: browser.storage,
    restored,
    available: () => !browser.profiles.shown.private && !browser.window.tearingDown(),
    model: () => ({
      profiles: browser.profiles.all,
      tabs: browser.tabs.all,
      themes: browser.profiles.themes.themes,
      prefs: browser.window.prefs,
      orbit: browser.profiles.radedPreferences,
    }),
    addProfile: (meta) => browser.profiles.starts.withPermit(addProfile(browser, meta)),
    apply: (synced) => apply(browser, synced),
    persist: Effect.suspend(() => persist(browser)),
    publish: (status) => tell(browser, status),
  })

/** Only the open settings may ask: a request says where all pins go, and under which passphrase. */
export const listenForSync = (browser: Around, sync: Sync): void =>
  void listenerOf(browser)(Channel.sync, ({ page, fromUiDocument, fromMainFrame, payload }) => {
    const isFromOverlay = page === browser.window.overlayView.page && fromUiDocument && fromMainFrame
    if (!isFromOverlay || browser.overlays.shown?._tag !== "Settings" || browser.profiles.shown.private) return
    const request = Option.getOrUndefined(decodeSyncRequest(payload))
    if (request !== undefined) browser.runFork(sync(request))
  })
