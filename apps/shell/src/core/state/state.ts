/*
 * Gathers one plain `BrowserState` from the live parts of the browser. Helpers each build a slice
 * of it, and `makeState` spreads the slices over each other, so a later slice wins where two name
 * the same field. Nothing is cached here: each call of `state` reads the browser afresh. Most of
 * it describes the shown profile, while profiles, folders, splits and live folders are gathered
 * from all of them.
 */
import {
  type BrowserState,
  describe,
  type Extension,
  type Peek,
  type PinnedFolder,
  type Profile,
} from "@ferrune/protocol"
import type { Cores } from "../cores.ts"
import { activeTheme, allThemes } from "../profiles/themes.ts"
import { siteStateOf } from "../tabs/page/page-state.ts"
import { barPlaceOf } from "../window/bar-place.ts"
import { windowButtonsOf } from "../window/window-buttons.ts"
import type { ProfileRecord } from "./records.ts"

/** The interface draws the profiles beside the shown one while the user moves between them. */
const profilesOf = (browser: Cores): ReadonlyArray<Profile> => {
  // With three profiles and the first one shown, the second gets its rows and the third an empty
  // list. The shown profile's entry is empty too, since its rows are told in the state's own
  // `tabs`.
  const shown = browser.profiles.all.indexOf(browser.profiles.shown)
  return browser.profiles.all.map((profile, index) => ({
    id: profile.id,
    name: profile.name,
    themeId: profile.themeId,
    icon: profile.icon,
    tabs: Math.abs(index - shown) === 1 ? browser.tabs.rowsOf(profile) : [],
    activeTabId: profile.activeTabId,
    private: profile.private,
  }))
}

/**
 * The profile's id goes along because the folders of all profiles end up in one flat list.
 */
const foldersOf = ({ pinnedTree, id }: ProfileRecord): ReadonlyArray<PinnedFolder> => describe(pinnedTree, id).folders

/**
 * The session knows what is installed and the profile knows what is pinned, so a pinned id without
 * an installed extension doesn't show up.
 */
const extensionsOf = ({ session, pinned }: ProfileRecord): ReadonlyArray<Extension> =>
  session.extensions
    .list()
    .map(({ id, origin, name, version }) => ({ id, origin, name, version, pinned: pinned.has(id) }))

/**
 * `renamingTab` can outlive its tab. Once the tab is gone, the interface is told null instead of
 * an id that has no row.
 */
const sidebarStateOf = (browser: Cores) => {
  const { all, shown } = browser.profiles
  const { renamingFolder, renamingTab } = browser.tabs
  return {
    profiles: profilesOf(browser),
    activeProfileId: shown.id,
    tabs: browser.tabs.rowsOf(shown),
    activeTabId: shown.activeTabId,
    groups: browser.tabs.groupsShown(),
    folders: all.flatMap(foldersOf),
    splits: all.flatMap(({ splits }) => splits),
    liveFolders: all.flatMap(({ liveFolders }) => liveFolders),
    closedTabs: shown.closed.length,
    renamingFolder,
    renamingTab: renamingTab !== null && browser.tabs.has(renamingTab) ? renamingTab : null,
  } satisfies Partial<BrowserState>
}

const archiveOf = ({ archives, overlays, pictures, profiles }: Cores): BrowserState["archive"] => {
  const profile = profiles.shown
  const { after, tabs } = archives.of(profile.id)
  // The list is filled only for the two overlays named here. Under any other it is empty, which
  // spares making an icon address for each archived tab and sending them all.
  const isListed = overlays.shown?._tag === "Archive" || overlays.shown?._tag === "Palette"
  return {
    after,
    tabs: isListed ? tabs.map((tab) => ({ ...tab, favicon: pictures.iconUrl(tab.favicon, profile, tab.url) })) : [],
  }
}

const peekOf = ({ overlays, window: { peek, peekFrame } }: Cores): Peek | null => {
  // The overlay, the record and the page are checked apart, and the destroyed check comes before
  // the page is asked for its address, title and loading state.
  if (overlays.shown?._tag !== "Peek" || peek === null || peek.view.page.isDestroyed()) return null
  const { page } = peek.view
  // An empty address means that the page has none yet, so the one it was opened with is told.
  // `finding` is left out altogether while there is no search.
  return {
    url: page.url() || peek.url,
    title: page.title(),
    loading: page.isLoading(),
    frame: peekFrame(),
    ...(peek.search && { finding: peek.search.finding }),
  }
}

/**
 * A toast is told only while `overlays.fits` says "Toast"; otherwise the field is null, even if a
 * toast is held.
 */
const windowStateOf = (browser: Cores) => {
  const { desktop } = browser
  const { host: window, prefs, drawnButtons } = browser.window
  return {
    overlay: browser.overlays.shown,
    menu: browser.overlays.menu,
    toast: browser.overlays.fits === "Toast" ? browser.overlays.toast : null,
    peek: peekOf(browser),
    sidePanel: null,
    razaziVavs: [...browser.window.littleWindows.values()].map(browser.window.littleWindowOf),
    archive: archiveOf(browser),
    appearance: desktop.appearance(),
    windowTranslucency: window.translucency(),
    windowButtons: windowButtonsOf({
      drawn: drawnButtons,
      shown: prefs.windowButtonsShown,
      fullScreen: window.isFullScreen(),
    }),
  } satisfies Partial<BrowserState>
}

const settingsOf = (browser: Cores) => {
  const {
    desktop,
    window: { prefs, isDefaultBrowser: defaultBrowser },
    profiles: { themes, clearing },
  } = browser
  // The window's buttons are told as the window shows them.
  const { windowButtonsShown: _, ...published } = prefs
  // The order matters: `addressBar` comes after the spread so that the place worked out by
  // `barPlaceOf` replaces the saved preference.
  return {
    ...published,
    addressBar: barPlaceOf(browser),
    themes: allThemes(themes),
    themeId: activeTheme(themes).id,
    defaultBrowser,
    clearing,
    defaultBrowserRoute: desktop.defaultBrowserRoute,
  } satisfies Partial<BrowserState>
}

/** What the interface sees of a feature that isn't there. */
const WITHOUT_FEATURES = {
  workspaceId: "",
  prompt: null,
  signIn: null,
  nowPlaying: [],
  downloads: [],
  mods: [],
  arcImport: null,
  chromiumImport: null,
  usageSharing: false,
  usageAsked: true,
  update: { version: "", status: { _tag: "Idle" }, manual: false },
} satisfies Partial<BrowserState>

/** All that the interface draws itself from. */
export const makeState = (browser: Cores) => ({
  // The empty feature values come first and the features' own last, so whatever a feature reports
  // replaces its default. `sync` is absent, not null, for a private profile or without a status.
  // Because a missing field can't be sent as a change, a document that had `sync` gets a whole
  // snapshot when it goes.
  state: (): BrowserState => ({
    ...WITHOUT_FEATURES,
    ...sidebarStateOf(browser),
    ...siteStateOf(browser),
    ...windowStateOf(browser),
    ...settingsOf(browser),
    ...(browser.profiles.syncStatus !== null &&
      !browser.profiles.shown.private && { sync: browser.profiles.syncStatus }),
    extensions: extensionsOf(browser.profiles.shown),
    extensionInstall: browser.profiles.shown.extensionInstall,
    supportsExtensions: browser.engine.capabilities.extensions,
    agent: browser.tabs.agent,
    ...browser.features.state(),
    ...browser.features.profileState(browser.profiles.shown),
  }),
})
