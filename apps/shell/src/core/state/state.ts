import {
  type BrowserState,
  describe,
  type Extension,
  type Peek,
  type PinnedFolder,
  type Profile,
} from "@ferrune/protocol"
import type { BrowserContext } from "../context.ts"
import type { PublishingOperations } from "../operations.ts"
import { activeTheme, allThemes } from "../profiles/themes.ts"
import { siteStateOf } from "../tabs/page/page-state.ts"
import { windowButtonsOf } from "../window/window-buttons.ts"
import type { ProfileRecord } from "./records.ts"

/** The interface draws the profiles beside the shown one while the user moves between them. */
const profilesOf = (browser: BrowserContext): ReadonlyArray<Profile> => {
  const shown = browser.profiles.indexOf(browser.profile)
  return browser.profiles.map((profile, index) => ({
    id: profile.id,
    name: profile.name,
    themeId: profile.themeId,
    icon: profile.icon,
    tabs: Math.abs(index - shown) === 1 ? browser.tabsOf(profile) : [],
    activeTabId: profile.activeTabId,
    private: profile.private,
  }))
}

const foldersOf = ({ pinnedTree, id }: ProfileRecord): ReadonlyArray<PinnedFolder> => describe(pinnedTree, id).folders

const extensionsOf = ({ session, pinned }: ProfileRecord): ReadonlyArray<Extension> =>
  session.extensions.list().map(({ id, name, version }) => ({ id, name, version, pinned: pinned.has(id) }))

const sidebarStateOf = (browser: BrowserContext) => {
  const { profiles, profile, renamingFolder, renamingTab } = browser
  return {
    profiles: profilesOf(browser),
    activeProfileId: profile.id,
    tabs: browser.tabsOf(profile),
    activeTabId: profile.activeTabId,
    groups: browser.groupsShown(),
    folders: profiles.flatMap(foldersOf),
    splits: profiles.flatMap(({ splits }) => splits),
    liveFolders: profiles.flatMap(({ liveFolders }) => liveFolders),
    closedTabs: profile.closed.length,
    renamingFolder,
    renamingTab: renamingTab !== null && browser.tabs.has(renamingTab) ? renamingTab : null,
  } satisfies Partial<BrowserState>
}

const archiveOf = ({
  archives,
  profile,
  overlays: { shown: overlay },
  pictures,
}: BrowserContext): BrowserState["archive"] => {
  const { after, tabs } = archives.of(profile.id)
  const isListed = overlay?._tag === "Archive" || overlay?._tag === "Palette"
  return {
    after,
    tabs: isListed ? tabs.map((tab) => ({ ...tab, favicon: pictures.iconUrl(tab.favicon, profile) })) : [],
  }
}

const peekOf = ({ overlays: { shown: overlay }, peek, peekFrame }: BrowserContext): Peek | null => {
  if (overlay?._tag !== "Peek" || peek === null || peek.view.page.isDestroyed()) return null
  const { page } = peek.view
  return { url: page.url() || peek.url, title: page.title(), loading: page.isLoading(), frame: peekFrame() }
}

const windowStateOf = (browser: BrowserContext) => {
  const { window, prefs, desktop, drawnButtons } = browser
  return {
    overlay: browser.overlays.shown,
    menu: browser.overlays.menu,
    toast: browser.overlays.fits === "Toast" ? browser.overlays.toast : null,
    peek: peekOf(browser),
    sidePanel: null,
    razaziVavs: [...browser.razaziVavs.values()].map(browser.razaziVavOf),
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

const settingsOf = ({ prefs, themes, desktop, defaultBrowser, clearing, updater }: BrowserContext) => {
  // The window's buttons are told as the window shows them.
  const { windowButtonsShown: _, ...published } = prefs
  return {
    ...published,
    themes: allThemes(themes),
    themeId: activeTheme(themes).id,
    defaultBrowser,
    clearing,
    defaultBrowserRoute: desktop.defaultBrowserRoute,
    update: updater.state(),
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
} satisfies Partial<BrowserState>

/** All that the interface draws itself from. */
export const makeState = (browser: BrowserContext): Pick<PublishingOperations, "state"> => ({
  state: () => ({
    ...WITHOUT_FEATURES,
    ...sidebarStateOf(browser),
    ...siteStateOf(browser),
    ...windowStateOf(browser),
    ...settingsOf(browser),
    ...(browser.syncStatus !== null && !browser.profile.private && { sync: browser.syncStatus }),
    extensions: extensionsOf(browser.profile),
    extensionInstall: browser.profile.extensionInstall,
    supportsExtensions: browser.engine.capabilities.extensions,
    agent: browser.agent,
    ...browser.features.state(),
    ...browser.features.profileState(browser.profile),
  }),
})
