/*
 * Decides which actions the palette offers, how well each matches a query and whether one may
 * stand first. The offered list is built from the browser's state, and suggestions are picked out
 * of that list, so they cannot name an action that is hidden or unavailable. Scoring and the right
 * to come first are separate questions: a high score alone does not make an action the one that
 * Enter runs.
 */
import { ACTIONS, type Action, type ActionId, actionAvailable, actionTitle, type BrowserState } from "@ferrune/protocol"
import { bestScore, fuzzyScore } from "../search/index.ts"

/** An action that can run now, under the title that it has now. */
export type OfferedAction = { readonly action: Action; readonly title: string }

/**
 * Filtered out before anything else, so a query cannot find these among the offered actions
 * either.
 */
const HIDDEN: ReadonlySet<ActionId> = new Set(["PlayIntro", "ShowOnboarding", "SendFeedback", "CheckForUpdates"])

/**
 * The order is the order of the suggestions.
 */
const SUGGESTED: ReadonlyArray<ActionId> = [
  "CopyUrl",
  "TogglePin",
  "ToggleFavorite",
  "DuplicateTab",
  "Reload",
  "ToggleSidebar",
]

/** What pressing Enter too early must not run. */
const NEVER_FIRST: ReadonlySet<ActionId> = new Set([
  "CloseTab",
  "ClearToday",
  "ClearCache",
  "ClearCacheAndReload",
  "NewProfile",
  "ToggleFavorite",
  "ToggleAgentControl",
  "MakeDefaultBrowser",
  "RestartToUpdate",
  "SeparateSplit",
])

/**
 * Other words for an action, matched besides its titles. An action without an entry is found by
 * its titles alone.
 */
const KEYWORDS: Readonly<Partial<Record<ActionId, ReadonlyArray<string>>>> = {
  NewTab: ["create"],
  OpenLocation: ["go to"],
  CloseTab: ["quit tab"],
  ReopenClosedTab: ["undo close", "restore"],
  CopyUrl: ["link", "share"],
  CopyMarkdownUrl: ["link"],
  Reload: ["refresh"],
  ReloadWithoutCache: ["hard refresh", "hard reload"],
  ClearCache: ["empty cache", "purge cache"],
  ClearCacheAndReload: ["empty cache", "hard refresh", "hard reload"],
  ZoomIn: ["bigger", "larger"],
  ZoomOut: ["smaller"],
  ActualSize: ["reset zoom"],
  ViewSource: ["html"],
  TakeScreenshot: ["capture"],
  TogglePin: ["pin", "unpin"],
  ToggleFavorite: ["bookmark", "star", "favorite"],
  ClearToday: ["close all", "archive tabs"],
  ShowArchive: ["closed tabs"],
  NewProfile: ["new space", "workspace"],
  NextProfile: ["switch space", "switch profile"],
  PreviousProfile: ["switch space", "switch profile"],
  ToggleSidebar: ["hide sidebar", "show sidebar"],
  SwitchAddressBar: ["url bar", "toolbar", "layout", "unified"],
  EditTheme: ["color", "appearance", "dark mode"],
  ShowDownloads: ["files"],
  ShowShortcuts: ["hotkeys", "keybindings"],
  OpenInOtherEngine: ["switch engine", "reopen"],
  ShowSettings: ["preferences", "prefs", "options", "config"],
  ClearBrowsingData: ["delete history", "clear history", "cookies", "cache", "privacy"],
  ToggleFullScreen: ["fullscreen"],
  PictureInPicture: ["pip"],
  OpenDevTools: ["devtools", "inspect", "console"],
  OpenUiDevTools: ["devtools", "inspect"],
  FindInPage: ["search page"],
  MakeDefaultBrowser: ["default"],
  ImportBookmarks: ["chrome", "edge", "brave", "vivaldi", "chromium", "favorites"],
  NewFolder: ["group"],
  SplitView: ["split screen"],
  SeparateSplit: ["unsplit"],
  RestartToUpdate: ["upgrade", "relaunch"],
  AddExtension: ["install extension", "web store", "plugin", "add-on"],
  ManageExtensions: ["manage extensions", "mods", "remove extension", "uninstall", "plugins", "add-ons"],
  ChangeAppIcon: ["dock icon", "gold", "alternate icon", "customize"],
}

/**
 * Taken off a keyword's score, so that a match in a title beats an equal one in a keyword: a
 * keyword scoring 20 competes as 6.
 */
const KEYWORD_PENALTY = 14
/**
 * Counts the typed characters without spaces; below it no title is covered, however short it is.
 */
const SHORTEST_FIRST = 3

export const offeredActions = (state: BrowserState): ReadonlyArray<OfferedAction> =>
  ACTIONS.filter(({ id }) => !HIDDEN.has(id) && actionAvailable(id, state)).map((action) => ({
    action,
    title: actionTitle(action, state),
  }))

/**
 * An action that is not offered now adds nothing, and the others close up in their order.
 */
export const suggestedActions = (offered: ReadonlyArray<OfferedAction>): ReadonlyArray<OfferedAction> =>
  SUGGESTED.flatMap((id) => offered.find(({ action }) => action.id === id) ?? [])

/**
 * The title shown now and the action's own title are both tried, so an action whose title changes
 * with the state is found under either. Null stays null for keywords, because subtracting from it
 * would turn a miss into a score of -14.
 */
export const scoreAction = (query: string, { action, title }: OfferedAction): number | null => {
  const keyword = bestScore(...(KEYWORDS[action.id] ?? []).map((word) => fuzzyScore(query, word)))
  return bestScore(
    fuzzyScore(query, title),
    fuzzyScore(query, action.title),
    keyword === null ? null : keyword - KEYWORD_PENALTY,
  )
}

/** Whether the query is so much of a title's beginning that nothing else can be meant. */
const coversTitle = (query: string, title: string): boolean => {
  // Spaces do not count, so "new tab" and "newtab" cover the same title.
  const typed = query.toLowerCase().replace(/\s+/g, "")
  const compact = title.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, "")
  // At least half of the title must be typed, and from its start. For "Reload", with six letters,
  // "rel" is enough; a title of twelve letters needs six.
  return typed.length >= SHORTEST_FIRST && compact.startsWith(typed) && typed.length * 2 >= compact.length
}

/**
 * Only the title shown now counts here. A match through a keyword or through the action's own
 * title can list an action but not put it first.
 */
export const mayComeFirst = (query: string, { action, title }: OfferedAction): boolean =>
  !NEVER_FIRST.has(action.id) && coversTitle(query, title)
