/*
 * Holds the small window's model and answers its messages. Clicks leave the model as it is and
 * return commands for the bridge, while a new browser state replaces the old one and may start a
 * search. Whatever has no case of its own goes to the find bar's updateQuery.
 */
import type { Next } from "@ferrune/interface/runtime"
import type { BrowserState, RazaziVav, RazaziVavId, RazaziVavNavigation, Toast, WindowButton } from "@ferrune/protocol"
import { sendCommand } from "../bridge/index.ts"
import { beginFinding, type FindMessage, updateQuery } from "../overlay/find-bar/index.ts"

export type Args = { readonly id: RazaziVavId }

export type Model = {
  readonly browser: BrowserState | null
  /** The window's last toast, kept so that it can fade where it stood. */
  readonly said: Toast | null
  /** Kept for the next search. */
  readonly query: string
}

export type Message =
  | FindMessage
  | { readonly _tag: "ClickedClose" }
  | { readonly _tag: "ChangedBrowserState"; readonly state: BrowserState }
  | { readonly _tag: "ClickedBack" | "ClickedForward" | "ClickedReload" | "ClickedCopyLink" | "ClickedOpenInVesk" }
  | { readonly _tag: "ClickedMod"; readonly id: string; readonly command: string }
  | { readonly _tag: "ClickedWindowButton"; readonly button: WindowButton }

/**
 * Gives undefined before the first state and when the state has no record with this id, so callers
 * have to handle both.
 */
export const recordOf = (state: BrowserState | null, id: RazaziVavId): RazaziVav | undefined =>
  state?.razaziVavs.find((record) => record.id === id)

const changeState = (model: Model, browser: BrowserState, id: RazaziVavId): Next<Model, Message> => {
  // The empty object stands in for a missing record, so that a missing window and missing fields
  // both end up as null.
  const { finding = null, toast = null } = recordOf(browser, id) ?? {}
  // Later states can repeat the same finding, so a search begins only when its request differs
  // from the one in the previous state. The old record must therefore be read from model.browser
  // before that is replaced.
  const asks = finding !== null && finding.request !== recordOf(model.browser, id)?.finding?.request
  return [{ ...model, browser, said: toast ?? model.said }, asks ? beginFinding(model.query, finding) : []]
}

/**
 * The command needs a profile, which is known only from a state, so a click before the first one
 * sends nothing.
 */
const openMod = ({ browser }: Model, { id, command }: { readonly id: string; readonly command: string }) =>
  browser === null
    ? []
    : [sendCommand({ _tag: "OpenModCommand", profile: browser.activeProfileId, id, command, detach: true })]

export const update = (model: Model, message: Message, { id }: Args): Next<Model, Message> => {
  const navigate = (navigation: RazaziVavNavigation) => sendCommand({ _tag: "NavigateRazaziVav", id, navigation })
  switch (message._tag) {
    case "ChangedBrowserState":
      return changeState(model, message.state, id)
    case "ClickedBack":
      return [model, [navigate("Back")]]
    case "ClickedForward":
      return [model, [navigate("Forward")]]
    case "ClickedReload":
      return [model, [navigate("Reload")]]
    case "ClickedCopyLink":
      return [model, [sendCommand({ _tag: "CopyRazaziVavUrl", id })]]
    case "ClickedOpenInVesk":
      return [model, [sendCommand({ _tag: "OpenRazaziVavInWindow", id })]]
    case "ClickedMod":
      return [model, openMod(model, message)]
    case "ClickedWindowButton":
      return [model, [sendCommand({ _tag: "PressWindowButton", button: message.button })]]
    // The Escape key ends up here. Like PressWindowButton, this command carries no window id.
    case "ClickedClose":
      return [model, [sendCommand({ _tag: "CloseOverlay" })]]
    // Only find messages are left at this point; a new message of the window itself needs its own
    // case above.
    default:
      return updateQuery(model, message)
  }
}
