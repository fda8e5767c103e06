/*
 * Builds the sections of keyboard shortcuts once, as the module loads, and narrows them by a
 * search. Rows named by an action id take their title and keys from the protocol, so they follow
 * any change there, while rows for a range of keys are written out by hand. The search reads this
 * constant list and returns new sections, leaving the list as it was.
 */
import { type ActionId, actionOf } from "@ferrune/protocol"

type ShortcutRow = {
  readonly title: string
  /** In the key symbols of macOS. */
  readonly keys: ReadonlyArray<string>
}
export type ShortcutSection = { readonly title: string; readonly rows: ReadonlyArray<ShortcutRow> }

const rowsOf = (entries: ReadonlyArray<ActionId | ShortcutRow>): ReadonlyArray<ShortcutRow> =>
  entries.map((entry) => {
    // Ids are strings and handwritten rows are objects, which is all that tells them apart.
    if (typeof entry !== "string") return entry
    const { title, shortcut } = actionOf(entry)
    // Drops the ellipsis at the end of a title and splits the shortcut into one key per character,
    // so "⇧⌘T" becomes "⇧", "⌘" and "T". A key of several characters, such as "1–8", would be torn
    // apart here and needs a handwritten row. An action without a shortcut stays in the list with
    // no keys.
    return { title: title.replace(/…$/, ""), keys: [...(shortcut ?? "")] }
  })

export const SHORTCUT_SECTIONS: ReadonlyArray<ShortcutSection> = [
  {
    title: "Tabs",
    rows: rowsOf([
      "NewTab",
      "OpenLocation",
      "CloseTab",
      "ReopenClosedTab",
      "NextTab",
      "PreviousTab",
      { title: "Go to Tab 1 to 8", keys: ["⌘", "1–8"] },
      { title: "Go to Last Tab", keys: ["⌘", "9"] },
      "TogglePin",
      "NewFolder",
      "SplitView",
    ]),
  },
  {
    title: "Page",
    rows: rowsOf([
      "CopyUrl",
      "CopyMarkdownUrl",
      "TakeScreenshot",
      "OpenInTab",
      "Reload",
      "ReloadWithoutCache",
      "ClearCacheAndReload",
      "GoBack",
      "GoForward",
      "FindInPage",
      "FindNext",
      "FindPrevious",
      "ZoomIn",
      "ZoomOut",
      "ActualSize",
      "ViewSource",
      "Print",
      "PictureInPicture",
      "OpenDevTools",
    ]),
  },
  {
    title: "Window",
    rows: rowsOf([
      "ToggleSidebar",
      "ShowDownloads",
      "ToggleFullScreen",
      "NextProfile",
      "PreviousProfile",
      { title: "Go to Profile 1 to 9", keys: ["⌃", "1–9"] },
      "NewPrivateProfile",
      "OpenUiDevTools",
      "ShowShortcuts",
      "ShowSettings",
      "ClearBrowsingData",
    ]),
  },
]

/** The rows whose titles hold every word, wherever it stands. */
export const filterShortcuts = (query: string): ReadonlyArray<ShortcutSection> => {
  // Outer spaces leave empty strings behind: " ZOOM " splits into "", "zoom" and "", and only
  // "zoom" is kept. An empty query leaves no words at all.
  const words = query.toLowerCase().split(/\s+/).filter(Boolean)
  // With no words this holds for every row, so an empty query shows the full list.
  const holds = ({ title }: ShortcutRow) => words.every((word) => title.toLowerCase().includes(word))
  // Sections that lost all their rows go too, so no bare heading is drawn and an empty result
  // means that nothing matched.
  return SHORTCUT_SECTIONS.map(({ title, rows }) => ({ title, rows: rows.filter(holds) })).filter(
    ({ rows }) => rows.length > 0,
  )
}
