/*
 * Cuts private profiles' content out of a browser state before agents get it. The profiles' own
 * `private` flag decides for entries that name a profile, and the ids in `Hidden` for those that
 * name tabs or downloads. The state passed in is not changed.
 */
import type { BrowserState, DownloadId, TabId } from "@ferrune/protocol"

export interface Hidden {
  readonly tabs: ReadonlySet<TabId>
  readonly downloads: ReadonlySet<DownloadId>
}

const withoutPrivate = (state: BrowserState, { tabs, downloads }: Hidden): BrowserState => {
  const secret = new Set(state.profiles.filter((profile) => profile.private).map(({ id }) => id))
  const isOpen = (entry: { readonly profile: BrowserState["activeProfileId"] }) => !secret.has(entry.profile)
  // One hidden tab is enough to drop the whole group or split, not just that tab.
  const isSeen = (entry: { readonly tabs: ReadonlyArray<TabId> }) => !entry.tabs.some((id) => tabs.has(id))
  return {
    ...state,
    profiles: state.profiles.map((profile) =>
      profile.private ? { ...profile, tabs: [], activeTabId: null } : profile,
    ),
    downloads: state.downloads.filter(({ id }) => !downloads.has(id)),
    groups: state.groups.filter(isSeen),
    splits: state.splits.filter(isSeen),
    liveFolders: state.liveFolders.filter(isOpen),
    folders: state.folders.filter(isOpen),
    razaziVavs: state.razaziVavs.filter(isOpen),
    nowPlaying: state.nowPlaying.filter(({ tabId }) => !tabs.has(tabId)),
  }
}

/**
 * These fields describe what the window shows. `Partial` lets one be left out without an error, so
 * a new field of this kind has to be added here by hand.
 */
const NOTHING_SHOWN = {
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
  closedTabs: 0,
  renamingFolder: null,
  renamingTab: null,
} satisfies Partial<BrowserState>

/** The state as agents may see it: nothing of a private profile. */
export const agentView = (state: BrowserState, hidden: Hidden): BrowserState => {
  if (hidden.downloads.size === 0 && !state.profiles.some((profile) => profile.private)) return state
  const seen = withoutPrivate(state, hidden)
  const shown = state.profiles.find(({ id }) => id === state.activeProfileId)
  // `NOTHING_SHOWN` is spread after `seen`, so its empty values win. The shown profile is looked
  // up in the full state.
  return shown?.private ? { ...seen, ...NOTHING_SHOWN, archive: { ...seen.archive, tabs: [] } } : seen
}
