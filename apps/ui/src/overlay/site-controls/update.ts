/*
 * Answers the messages of the site controls with the next model and the commands to run, and
 * passes what it does not know to updateBoost. Most clicks leave the model as it is and send a
 * command. Feedback is the state kept here: tell sets it and starts a wait, and the message that
 * ends the wait clears it. The followed function compares the browser state with the one before,
 * to notice a new picture or a closed menu.
 */
import { COPY_FEEDBACK_MILLIS } from "@ferrune/interface/kit"
import { focusElement } from "@ferrune/interface/runtime"
import { type BrowserState, nextPermissionSetting, type SitePermission, WEB_STORE_URL } from "@ferrune/protocol"
import { sendAction, sendCloseOverlay, sendCommand, wait } from "../../bridge/index.ts"
import type { LayerModel, LayerNext } from "../layer/index.ts"
import type { Own, SiteControlsMessage, SiteFeedback } from "./message.ts"
import { updateBoost } from "./update-boost.ts"

type Model = LayerModel<Own>
type Step = LayerNext<Own, SiteControlsMessage>

const WaitAfterFeedback = wait("site/WaitAfterFeedback")
const endFeedbackLater = WaitAfterFeedback(
  { millis: COPY_FEEDBACK_MILLIS },
  () => ({ _tag: "CompletedWaitAfterFeedback" }) as const,
)

export const MORE = "SiteControls.more"

const tell = (model: Model, feedback: SiteFeedback): Step => [{ ...model, feedback }, [endFeedbackLater]]

/** A picture is told of only once it is known what became of it. The menu over the controls gives the focus back. */
export const followed = (model: Model, before: BrowserState): Step => {
  // Without a browser state the one before stands in, so nothing counts as changed: no focus moves
  // and no picture is told of.
  const { site, menu } = model.browser ?? before
  // The focus moves only in the step from an open menu to none, not on each later state without a
  // menu.
  const focus = menu === null && before.menu !== null ? [focusElement(MORE)] : []
  const capture = site?.capture
  // A capture stays in the state after it was told of, so its id is compared, else every later
  // state would tell of it again.
  if (capture === undefined || capture.id === before.site?.capture?.id) return [model, focus]
  const [next, commands = []] = tell(model, { _tag: "TookScreenshot", capture })
  return [next, [...focus, ...commands]]
}

/**
 * Sends the setting that follows the present one. While that is unknown there is nothing to step
 * from, and no command is sent.
 */
const stepPermission = ({ browser }: Model, permission: SitePermission) => {
  const setting = browser?.site?.permissions[permission]
  if (setting === undefined) return []
  return [sendCommand({ _tag: "SetSitePermission", permission, setting: nextPermissionSetting(setting) })]
}

/** Its popup opens where these controls hang. */
const activateExtension = ({ browser }: Model, id: string) => {
  // The anchor is read from the overlay, which has to be these controls for that.
  if (browser?.overlay?._tag !== "SiteControls") return []
  const { activeProfileId: profile, addressBar, overlay } = browser
  const alignment = addressBar === "Sidebar" ? "bottom right" : "bottom left"
  return [sendCommand({ _tag: "ActivateExtension", profile, id, menu: false, anchor: overlay.anchor, alignment })]
}

/**
 * Gives whole pixels, 12.6 becoming 13. It picks x and y alone, since callers spread the result
 * after the command's _tag, which the message's own _tag would otherwise replace.
 */
const rounded = ({ x, y }: { readonly x: number; readonly y: number }) => ({ x: Math.round(x), y: Math.round(y) })

export const update = (model: Model, message: SiteControlsMessage): Step => {
  switch (message._tag) {
    case "ClickedShare":
      return [model, [sendCommand({ _tag: "ShareSite", ...rounded(message) })]]
    case "ClickedCopyLink": {
      // A step may come without commands, hence the empty list as default.
      const [next, commands = []] = tell(model, { _tag: "CopiedLink" })
      return [next, [sendAction("CopyUrl"), ...commands]]
    }
    case "ClickedScreenshot":
      return [model, [sendCommand({ _tag: "CaptureSite" })]]
    case "CompletedWaitAfterFeedback":
      return [{ ...model, feedback: null }]
    case "ClickedDeveloperTools":
      return [model, [sendAction("OpenDevTools"), sendCloseOverlay]]
    case "ClickedPermission":
      return [model, stepPermission(model, message.permission)]
    case "ClickedSound":
      return [model, [sendCommand({ _tag: "ToggleSiteMuted" })]]
    case "ClickedZoomOut":
      return [model, [sendCommand({ _tag: "ZoomSite", direction: "Out" })]]
    case "ClickedZoomIn":
      return [model, [sendCommand({ _tag: "ZoomSite", direction: "In" })]]
    case "ClickedExtension":
      return [model, activateExtension(model, message.id)]
    case "ClickedPinExtension":
      return [model, [sendCommand({ _tag: "ToggleExtensionPinned", id: message.id })]]
    case "ClickedAddExtension":
      return [model, [sendCommand({ _tag: "OpenTab", input: WEB_STORE_URL }), sendCloseOverlay]]
    case "ClickedMore":
      return [model, [sendCommand({ _tag: "ShowSiteMenu", ...rounded(message) })]]
    default:
      return updateBoost(model, message)
  }
}
