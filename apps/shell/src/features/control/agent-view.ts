/*
 * Builds the reduced browser state that agents receive, by copying named fields instead of
 * removing forbidden ones. Settings pass as they are, and what is on screen passes only if the
 * active profile isn't private; otherwise blanks take its place. Lists that can span profiles are
 * filtered entry by entry, whichever profile is on screen. Profiles themselves all stay listed,
 * but a private one shows no tabs.
 */
import type { BrowserState, DownloadId, TabId } from "@ferrune/protocol"

interface Seen {
  /** False for tabs of a private profile, and for unknown ones. */
  readonly tab: (id: TabId) => boolean
  /**
   * Downloads for which this gives false are left out of the view.
   */
  readonly download: (id: DownloadId) => boolean
}

type Field = keyof BrowserState

/** What tells nothing of any page. Whatever isn't named in this file stays unseen. */
const SETTINGS = [
  "sync",
  "workspaceId",
  "activeProfileId",
  "sidebarVisible",
  "sidebarWidth",
  "addressBar",
  "supportsExtensions",
  "engineTrial",
  "themes",
  "themeId",
  "appearance",
  "arcImport",
  "chromiumImport",
  "defaultBrowser",
  "defaultBrowserRoute",
  "update",
  "betaUpdates",
  "usageSharing",
  "usageAsked",
  "windowButtons",
  "windowOpacity",
  "windowTranslucency",
  "confirmQuit",
  "memorySaver",
  "searchEngine",
  "appIcon",
] as const satisfies ReadonlyArray<Field>

/** What is on screen, or belongs to the profile that is. */
const SHOWN = [
  "tabs",
  "activeTabId",
  "mods",
  "extensions",
  "extensionInstall",
  "overlay",
  "site",
  "prompt",
  "signIn",
  "peek",
  "sidePanel",
  "menu",
  "toast",
  "archive",
  "closedTabs",
  "renamingFolder",
  "renamingTab",
] as const satisfies ReadonlyArray<Field>

/**
 * Names that the state lacks are skipped, so they don't turn up as keys with an undefined value.
 */
const only = <Name extends Field>(state: BrowserState, names: ReadonlyArray<Name>): Pick<BrowserState, Name> =>
  Object.fromEntries(names.filter((name) => name in state).map((name) => [name, state[name]])) as Pick<
    BrowserState,
    Name
  >

/**
 * The return type ties this to SHOWN: a required field added there needs a blank here before it
 * compiles. The archive keeps its "after" value and loses its tabs.
 */
const nothingShown = ({ archive: { after } }: BrowserState): Pick<BrowserState, (typeof SHOWN)[number]> => ({
  tabs: [],
  activeTabId: null,
  mods: [],
  extensions: [],
  extensionInstall: null,
  overlay: null,
  site: null,
  prompt: null,
  signIn: null,
  peek: null,
  sidePanel: null,
  menu: null,
  toast: null,
  archive: { after, tabs: [] },
  closedTabs: 0,
  renamingFolder: null,
  renamingTab: null,
})

/** The state as agents may see it: nothing of a private profile but that there is one. */
export const agentView = (state: BrowserState, seen: Seen): BrowserState => {
  const { agent } = state
  // Holds the ids of profiles that aren't private. An active id that matches no profile is
  // therefore treated like a private one, and the blanks are used.
  const open = new Set(state.profiles.filter((profile) => !profile.private).map(({ id }) => id))
  const isOpen = (entry: { readonly profile: BrowserState["activeProfileId"] }) => open.has(entry.profile)
  // One unseen tab hides the whole group or split: with tabs 1 and 9, where only 1 is seen,
  // nothing of it is passed on. An entry without tabs passes.
  const isSeen = (entry: { readonly tabs: ReadonlyArray<TabId> }) => entry.tabs.every(seen.tab)
  return {
    ...only(state, SETTINGS),
    ...(open.has(state.activeProfileId) ? only(state, SHOWN) : nothingShown(state)),
    profiles: state.profiles.map(({ id, name, themeId, icon, tabs, activeTabId, private: isPrivate }) => ({
      id,
      name,
      themeId,
      icon,
      private: isPrivate,
      tabs: isPrivate ? [] : tabs,
      activeTabId: isPrivate ? null : activeTabId,
    })),
    agent: { enabled: agent.enabled, clients: agent.clients, driving: agent.driving },
    downloads: state.downloads.filter(({ id }) => seen.download(id)),
    groups: state.groups.filter(isSeen),
    splits: state.splits.filter(isSeen),
    liveFolders: state.liveFolders.filter(isOpen),
    folders: state.folders.filter(isOpen),
    razaziVavs: state.razaziVavs.filter(isOpen),
    nowPlaying: state.nowPlaying.filter(({ tabId }) => seen.tab(tabId)),
  }
}
