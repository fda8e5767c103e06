/*
 * Decides for each action whether it can run in a given browser state. Small rules look only at
 * the state passed in, and a table assigns one to each action id; actionAvailable looks up the
 * rule and runs it. Rules about a tab are built with onTab, which settles the case of no active
 * tab for all of them. Nothing is cached, so the answer is as current as the state.
 */
import { updateBusy } from "../settings/update.ts"
import { clearedToday } from "../sidebar/clear-today.ts"
import type { Tab } from "../sidebar/sidebar.ts"
import { MAX_SPLIT_TABS, SIDEBAR_WIDTH } from "../window/layout.ts"
import type { ActionId } from "./action.ts"
import { activeTabOf, type BrowserState, hasOverlay, privateOnScreen, splitTabsOf } from "./browser-state.ts"

type Rule = (state: BrowserState) => boolean

const always: Rule = () => true
/** Only there does the system draw the window's buttons. */
const isMac: Rule = ({ windowButtons }) => windowButtons === "System" || windowButtons === "FullScreen"
/**
 * Tests what is on screen, not whether a private profile exists somewhere.
 */
const notPrivate: Rule = (state) => !privateOnScreen(state)
/**
 * Turns a rule about a tab into one about the state. Without an active tab the answer is false and
 * the inner rule isn't called, so it can rely on a tab.
 */
const onTab =
  (rule: (tab: Tab, state: BrowserState) => boolean): Rule =>
  (state) => {
    const tab = activeTabOf(state)
    return tab !== undefined && rule(tab, state)
  }
const hasTab = onTab(() => true)
/**
 * Counts the tabs in the state, the active one included, hence more than one.
 */
const hasOtherTab = onTab((_, state) => state.tabs.length > 1)

/**
 * Needs an active tab, nothing private on screen and an engine trial with a non-empty origin
 * before it asks the given rule, which therefore never gets a missing trial.
 */
const engineRule = (rule: (trial: NonNullable<BrowserState["engineTrial"]>) => boolean): Rule =>
  onTab((_, state) => notPrivate(state) && !!state.engineTrial && !!state.engineTrial.origin && rule(state.engineTrial))

/**
 * Looks at the active profile alone: such a folder in another profile doesn't count.
 */
const hasPullRequests: Rule = (state) =>
  state.liveFolders.some((folder) => folder.profile === state.activeProfileId && folder.source === "GitHubPullRequests")

/**
 * The Record type makes the compiler demand an entry for each ActionId, so a new action can't be
 * left without a rule.
 */
const rules: Readonly<Record<ActionId, Rule>> = {
  NewTab: always,
  OpenLocation: always,
  CloseTab: hasTab,
  ReopenClosedTab: (state) => state.closedTabs > 0,
  DuplicateTab: hasTab,
  CopyUrl: hasTab,
  CopyMarkdownUrl: hasTab,
  OpenInOtherEngine: engineRule(() => true),
  ToggleSiteEngine: engineRule((trial) => trial.current === "WebKit" || trial.sameWindow),
  OpenInTab: (state) => hasOverlay(state, "Peek"),
  Reload: hasTab,
  ReloadWithoutCache: hasTab,
  ClearCache: always,
  ClearCacheAndReload: hasTab,
  GoBack: onTab((tab) => tab.canGoBack),
  GoForward: onTab((tab) => tab.canGoForward),
  ZoomIn: hasTab,
  ZoomOut: hasTab,
  ActualSize: hasTab,
  ViewSource: hasTab,
  Print: hasTab,
  TakeScreenshot: hasTab,
  NextTab: hasOtherTab,
  PreviousTab: hasOtherTab,
  TogglePin: hasTab,
  ToggleFavorite: hasTab,
  // Asks the function that defines which tabs "Clear Today" closes. If the only Today tab is the
  // one on screen, the list is empty and the action is off.
  ClearToday: (state) => clearedToday(state.tabs, state.splits, state.activeTabId).length > 0,
  ShowArchive: notPrivate,
  NewProfile: always,
  NewPrivateProfile: always,
  ClosePrivateProfile: (state) => state.profiles.some((profile) => profile.private),
  // Moving on stops at the last profile and moving back at the first; neither wraps around.
  NextProfile: (state) => state.profiles.at(-1)?.id !== state.activeProfileId,
  PreviousProfile: (state) => state.profiles[0]?.id !== state.activeProfileId,
  ToggleSidebar: always,
  // A hidden sidebar, or one already at the default width, has nothing to reset.
  ResetSidebarWidth: (state) => state.sidebarVisible && state.sidebarWidth !== SIDEBAR_WIDTH,
  SwitchAddressBar: always,
  EditTheme: notPrivate,
  ImportArcThemes: notPrivate,
  ShowDownloads: always,
  PlayIntro: always,
  ShowOnboarding: notPrivate,
  ShowShortcuts: always,
  SendFeedback: always,
  ShowSettings: always,
  ClearBrowsingData: always,
  ToggleFullScreen: always,
  PictureInPicture: hasTab,
  OpenDevTools: hasTab,
  OpenUiDevTools: always,
  ImportFromArc: notPrivate,
  ImportBookmarks: notPrivate,
  ToggleAgentControl: always,
  InstallCommandLineTool: always,
  // Off once the active profile has a pull request folder, which keeps this action from adding a
  // second.
  NewPullRequestsFolder: (state) => notPrivate(state) && !hasPullRequests(state),
  FindInPage: hasTab,
  FindNext: hasTab,
  FindPrevious: hasTab,
  MakeDefaultBrowser: (state) => !state.defaultBrowser,
  NewFolder: always,
  SplitView: onTab((tab, state) => tab.zone !== "Favorite" && splitTabsOf(state, tab).length < MAX_SPLIT_TABS),
  SeparateSplit: onTab((tab, state) => splitTabsOf(state, tab).length > 1),
  // Only a busy check that was started by hand blocks another; during an automatic one the action
  // stays available.
  CheckForUpdates: ({ update }) => !(update.manual && updateBusy(update.status)),
  RestartToUpdate: ({ update }) => update.status._tag === "Ready",
  AddExtension: notPrivate,
  ManageExtensions: always,
  ChangeAppIcon: isMac,
}

/** Whether the action can run: the state has what it is about. */
export const actionAvailable = (id: ActionId, state: BrowserState): boolean => rules[id](state)
