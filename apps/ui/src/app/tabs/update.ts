/*
 * Maps each message of the tab list to the next model and, where needed, to commands. A click
 * shows its tab as active ahead of the browser's state, and a timed message takes that back if the
 * selection is still pending. Typing only stores text; Enter, Escape or leaving the field ends the
 * rename.
 */
import { wait } from "../../bridge/index.ts"
import type { Rules } from "../rules.ts"
import type { TabsMessage } from "./message.ts"
import { commitFolderName, commitTabName, keepFolderName, keepTabName } from "./renaming.ts"
import { canPreselect, withActiveTab } from "./selection.ts"

const SELECTING_MILLIS = 300

const ExpireSelecting = wait("tabs/ExpireSelecting")

export const tabsRules: Rules<TabsMessage> = {
  // The selection itself has left already, from the sidebar's own listener.
  ClickedTab: (model, { id }) => {
    const { browser, selecting } = model
    if (browser === null || !canPreselect(browser, id)) return [model]
    // Keeps the tab that was active before the first pending click: from a, clicking b and then c
    // leaves `from` at a, so expiring returns to a and not to b.
    const from = selecting === null ? browser.activeTabId : selecting.from
    return [
      { ...model, browser: withActiveTab(browser, id), selecting: { id, from } },
      [ExpireSelecting({ millis: SELECTING_MILLIS }, () => ({ _tag: "ExpiredSelecting" }))],
    ]
  },
  ExpiredSelecting: (model) => {
    const { browser, selecting } = model
    // A null `selecting` means no selection is pending, so there is nothing to take back.
    if (browser === null || selecting === null) return [model]
    return [{ ...model, browser: withActiveTab(browser, selecting.from), selecting: null }]
  },
  TypedTabName: (model, { value }) => [{ ...model, tabName: value }],
  PressedEnterInTabName: commitTabName,
  PressedEscapeInTabName: keepTabName,
  // The field of one that was renamed may go while the next one is being renamed already.
  BlurredTabName: (model, { id }) => (id === model.renamingTab ? commitTabName(model) : [model]),
  ScrolledTabs: (model, { profile, sight }) => [{ ...model, sights: { ...model.sights, [profile]: sight } }],
  TypedFolderName: (model, { value }) => [{ ...model, folderName: value }],
  PressedEnterInFolderName: commitFolderName,
  PressedEscapeInFolderName: keepFolderName,
  // Enter has already cleared `renaming`, so the blur that follows doesn't send the name twice.
  BlurredFolderName: (model, { id }) => (id === model.renaming ? commitFolderName(model) : [model]),
}
