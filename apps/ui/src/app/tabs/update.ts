import { sendAction, sendCommand, wait } from "../../bridge/index.ts"
import { wholePoint } from "../point.ts"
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
    const from = selecting === null ? browser.activeTabId : selecting.from
    return [
      { ...model, browser: withActiveTab(browser, id), selecting: { id, from } },
      [ExpireSelecting({ millis: SELECTING_MILLIS }, () => ({ _tag: "ExpiredSelecting" }))],
    ]
  },
  ExpiredSelecting: (model) => {
    const { browser, selecting } = model
    if (browser === null || selecting === null) return [model]
    return [{ ...model, browser: withActiveTab(browser, selecting.from), selecting: null }]
  },
  ClickedCloseTab: (model, { id }) => [model, [sendCommand({ _tag: "CloseTab", id })]],
  ClickedRemoveTab: (model, { id }) => [model, [sendCommand({ _tag: "RemoveTab", id })]],
  MiddleClickedTab: (model, { id }) => [model, [sendCommand({ _tag: "CloseTab", id })]],
  RightClickedTab: (model, { id, ...at }) => [model, [sendCommand({ _tag: "ShowTabMenu", id, ...wholePoint(at) })]],
  ClickedTabSound: (model, { id }) => [model, [sendCommand({ _tag: "ToggleTabMuted", id })]],
  DoubleClickedTab: (model, { id }) => [model, [sendCommand({ _tag: "EditTabName", id })]],
  TypedTabName: (model, { value }) => [{ ...model, tabName: value }],
  PressedEnterInTabName: commitTabName,
  PressedEscapeInTabName: keepTabName,
  BlurredTabName: commitTabName,
  ClickedNewTab: (model) => [model, [sendCommand({ _tag: "OpenPalette", mode: "NewTab" })]],
  ClickedClearToday: (model) => [model, [sendAction("ClearToday")]],
  ScrolledTabs: (model, { profile, sight }) => [{ ...model, sights: { ...model.sights, [profile]: sight } }],
  ClickedGroupHeader: (model, { id }) => [model, [sendCommand({ _tag: "ToggleGroupCollapsed", id })]],
  ClickedCloseGroup: (model, { id }) => [model, [sendCommand({ _tag: "CloseGroup", id })]],
  ClickedFolderHeader: (model, { id }) => [model, [sendCommand({ _tag: "ToggleFolderCollapsed", id })]],
  RightClickedFolder: (model, { id, ...at }) => [
    model,
    [sendCommand({ _tag: "ShowFolderMenu", id, ...wholePoint(at) })],
  ],
  DoubleClickedFolderName: (model, { id }) => [model, [sendCommand({ _tag: "EditFolderName", id })]],
  TypedFolderName: (model, { value }) => [{ ...model, folderName: value }],
  PressedEnterInFolderName: commitFolderName,
  PressedEscapeInFolderName: keepFolderName,
  BlurredFolderName: commitFolderName,
}
