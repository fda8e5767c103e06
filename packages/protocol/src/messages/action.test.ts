/*
 * Checks the action table against the browser state: that each id has its row, which actions a
 * state makes available, and what title an action gets. The states come from `onTab`, which lays a
 * few changed fields over a window with four tabs, and the tables of cases name only those fields.
 * A case therefore fails for the one condition that it changes.
 */
import { expect, test } from "vitest"
import { LiveFolderId, ProfileId, SplitId, TabId } from "../identifiers.ts"
import { someProfile, someState, someTab } from "../testing.ts"
import { ACTIONS, ActionId, actionOf } from "./action.ts"
import { actionAvailable } from "./action-availability.ts"
import { actionTitle } from "./action-title.ts"
import type { BrowserState } from "./browser-state.ts"

const tabs = ["1", "2", "3", "4"].map((id) => someTab(id))
/**
 * The overrides are spread last and replace whole fields: a case that passes its own `tabs` has
 * those alone, not the four as well. Tab "1" stays active unless the case changes that too.
 */
const onTab = (over: Partial<BrowserState> = {}) => someState({ tabs, activeTabId: TabId.make("1"), ...over })
/**
 * Filtering keeps the order of `ACTIONS`, so a comparison with this list checks the order as well.
 */
const available = (state: BrowserState) => ACTIONS.filter(({ id }) => actionAvailable(id, state)).map(({ id }) => id)
/**
 * One split over the first `count` tabs in equal shares: `split(4)` takes in all of them at 0.25
 * each. Tab "1", the active one, is in it for each count from 1 up.
 */
const split = (count: number) => [
  { id: SplitId.make("s"), tabs: tabs.slice(0, count).map((tab) => tab.id), sizes: Array(count).fill(1 / count) },
]

test("every action has one row", () => {
  // The sets find an id without a row or a row without an id, but they hide a repeated row. The
  // length below catches that one, and it has to change with each action added or removed.
  expect(new Set(ACTIONS.map(({ id }) => id))).toEqual(new Set(ActionId.literals))
  expect(ACTIONS).toHaveLength(66)
  // The cast gets an unknown id past the type checker, to reach the error thrown at run time.
  expect(() => actionOf("Dance" as ActionId)).toThrow("No action is defined for Dance")
})

test("an empty window offers what needs no page", () => {
  // The width of 300 doesn't bring in "ResetSidebarWidth" here, because the sidebar is hidden. A
  // new action that needs no page has to be added at its place in the table's order.
  expect(available(someState({ sidebarVisible: false, sidebarWidth: 300, defaultBrowser: true }))).toEqual([
    "NewTab",
    "OpenLocation",
    "ClearCache",
    "ShowArchive",
    "NewProfile",
    "NewPrivateProfile",
    "ToggleSidebar",
    "SwitchAddressBar",
    "EditTheme",
    "ImportArcThemes",
    "ShowDownloads",
    "PlayIntro",
    "ShowOnboarding",
    "ShowShortcuts",
    "SendFeedback",
    "ShowSettings",
    "ClearBrowsingData",
    "ToggleFullScreen",
    "OpenUiDevTools",
    "ImportFromArc",
    "ImportBookmarks",
    "ToggleAgentControl",
    "InstallCommandLineTool",
    "NewPullRequestsFolder",
    "NewFolder",
    "CheckForUpdates",
    "AddExtension",
    "ManageExtensions",
  ])
})

/**
 * Cases spread this and change one field. As it stands it offers the switch to WebKit, but not
 * "ToggleSiteEngine", which the cases below get by setting `sameWindow` or by making WebKit
 * current.
 */
const trial = { current: "Chromium", sameWindow: false, origin: "https://example.com", siteEngine: null } as const
const checking = { version: "1", status: { _tag: "Checking" }, manual: false } as const
/**
 * A folder of the default profile, which blocks "NewPullRequestsFolder". The same folder under
 * another profile's id doesn't.
 */
const pulls = {
  id: LiveFolderId.make("l"),
  profile: someProfile().id,
  source: "GitHubPullRequests",
  name: "Pull Requests",
  collapsed: false,
  status: "Ready",
  error: null,
  items: [],
} as const
/**
 * `someProfile` gives the id that is active by default, so this makes the profile on screen
 * private.
 */
const privately = { profiles: [someProfile({ private: true })] }

// Each row holds an action, a state that allows it and a near one that doesn't. An empty object
// means the plain window with four tabs. The pairs mark the limits: "SplitView" still applies to a
// split of three tabs but not of four, and "CheckForUpdates" applies during a silent check but not
// during one that the user asked for.
test.each<[ActionId, Partial<BrowserState>, Partial<BrowserState>]>([
  ["ReopenClosedTab", { closedTabs: 1 }, { closedTabs: 0 }],
  ["OpenInOtherEngine", { engineTrial: trial }, { engineTrial: { ...trial, origin: null } }],
  ["OpenInOtherEngine", { engineTrial: trial }, { engineTrial: trial, ...privately }],
  ["ToggleSiteEngine", { engineTrial: { ...trial, sameWindow: true } }, { engineTrial: trial }],
  ["ToggleSiteEngine", { engineTrial: { ...trial, current: "WebKit" } }, {}],
  ["OpenInTab", { overlay: { _tag: "Peek" } }, {}],
  ["GoBack", { tabs: [someTab("1", { canGoBack: true })] }, { tabs: [someTab("1", { canGoForward: true })] }],
  ["NextTab", {}, { tabs: tabs.slice(0, 1) }],
  ["ClearToday", {}, { splits: split(4) }],
  ["ShowArchive", {}, privately],
  ["ClosePrivateProfile", privately, {}],
  ["NextProfile", { profiles: [someProfile(), someProfile({ id: ProfileId.make("2") })] }, {}],
  ["PreviousProfile", { profiles: [someProfile({ id: ProfileId.make("2") }), someProfile()] }, {}],
  ["ResetSidebarWidth", { sidebarWidth: 300 }, { sidebarWidth: 300, sidebarVisible: false }],
  [
    "NewPullRequestsFolder",
    { liveFolders: [{ ...pulls, profile: ProfileId.make("other") }] },
    { liveFolders: [pulls] },
  ],
  ["SplitView", { splits: split(3) }, { splits: split(4) }],
  ["SplitView", {}, { tabs: [someTab("1", { zone: "Favorite" })] }],
  ["SeparateSplit", { splits: split(2) }, {}],
  ["CheckForUpdates", { update: checking }, { update: { ...checking, manual: true } }],
  ["RestartToUpdate", { update: { ...checking, status: { _tag: "Ready", version: "2" } } }, { update: checking }],
  ["ChangeAppIcon", { windowButtons: "FullScreen" }, { windowButtons: "Hidden" }],
])("%s applies with %j but not with %j", (id, able, unable) => {
  // Both answers are compared at once, so a failure shows which side of the pair is wrong.
  expect([actionAvailable(id, onTab(able)), actionAvailable(id, onTab(unable))]).toEqual([true, false])
})

// An empty object tests the fallback: without an engine trial "OpenInOtherEngine" keeps the title
// of its row, and with a null `activeTabId` "TogglePin" still offers to pin.
test.each<[ActionId, Partial<BrowserState>, string]>([
  ["Reload", {}, "Reload"],
  ["OpenInOtherEngine", {}, "Open in Other Browser Engine"],
  ["OpenInOtherEngine", { engineTrial: trial }, "Open in WebKit"],
  ["OpenInOtherEngine", { engineTrial: { ...trial, current: "WebKit" } }, "Open in Chromium"],
  ["ToggleSiteEngine", {}, "Use WebKit for This Site"],
  ["ToggleSiteEngine", { engineTrial: { ...trial, siteEngine: "WebKit" } }, "Use Chromium for This Site"],
  ["TogglePin", { activeTabId: null }, "Pin Tab"],
  ["TogglePin", { tabs: [someTab("1", { zone: "Pinned" })] }, "Unpin Tab"],
  ["ToggleFavorite", { tabs: [someTab("1", { zone: "Favorite" })] }, "Remove from Favorites"],
  ["SwitchAddressBar", { addressBar: "TopBar", windowButtons: "Hidden" }, "Use Unified Top Bar"],
  ["SwitchAddressBar", { addressBar: "TopBar", windowButtons: "System" }, "Move Address Bar to Sidebar"],
  ["ToggleAgentControl", { agent: { enabled: true, clients: 0, driving: [] } }, "Turn Off Agent Control"],
])("%s with %j is titled %s", (id, over, title) => {
  expect(actionTitle(actionOf(id), onTab(over))).toBe(title)
})
