/*
 * Answers each address bar message with the next model and the commands to run. Opening Site
 * Controls or a menu takes two messages: the click asks for the button's place on screen, and the
 * completed measurement opens it there.
 */
import { COPY_FEEDBACK_MILLIS } from "@ferrune/interface/kit"
import { measureElement } from "@ferrune/interface/runtime"
import { sendAction, sendCommand, wait } from "../../bridge/index.ts"
import type { Rules } from "../rules.ts"
import type { AddressBarMessage } from "./message.ts"

const WaitAfterCopy = wait("address/WaitAfterCopy")

export const addressBarRules: Rules<AddressBarMessage> = {
  // `== null` covers a missing browser as well as a browser without an active tab.
  ClickedAddress: (model) => [
    model,
    [sendCommand({ _tag: "OpenPalette", mode: model.browser?.activeTabId == null ? "NewTab" : "CurrentTab" })],
  ],
  ClickedCopyLink: (model) => [
    { ...model, copiedLink: true },
    [
      sendAction("CopyUrl"),
      WaitAfterCopy({ millis: COPY_FEEDBACK_MILLIS }, () => ({ _tag: "CompletedWaitAfterCopy" })),
    ],
  ],
  CompletedWaitAfterCopy: (model) => [{ ...model, copiedLink: false }],
  ClickedSiteControls: (model) => [
    model,
    [measureElement("App.siteControls", (anchor) => ({ _tag: "CompletedMeasureSiteControls", anchor }))],
  ],
  // With no anchor there is nowhere to open, so the click ends here.
  CompletedMeasureSiteControls: (model, { anchor }) => [
    model,
    anchor === null ? [] : [sendCommand({ _tag: "OpenSiteControls", anchor })],
  ],
  ClickedReload: (model) => [{ ...model, reloads: model.reloads + 1 }, [sendAction("Reload")]],
  ClickedAppMenu: (model, { menu }) => [
    model,
    [
      measureElement(menu === null ? "App.appMenu" : `App.appMenu.${menu}`, (anchor) => ({
        _tag: "CompletedMeasureAppMenu",
        menu,
        anchor,
      })),
    ],
  ],
  // The menu hangs from the button's lower left corner: y 8.4 and height 28 give 36.
  CompletedMeasureAppMenu: (model, { menu, anchor }) => [
    model,
    anchor === null
      ? []
      : [sendCommand({ _tag: "ShowAppMenu", menu, x: Math.round(anchor.x), y: Math.round(anchor.y + anchor.height) })],
  ],
}
