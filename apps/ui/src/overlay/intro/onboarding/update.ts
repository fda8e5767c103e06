/*
 * Holds the onboarding's state changes: each message gives a new model, perhaps with commands, and
 * at the end the outcome "Finished". Moving on takes two stages: `advance` marks the step as
 * leaving and starts a wait, and `enterNextStep` swaps the step when the wait completes. Browser
 * states can arrive at any time and go through `follow`, which may start that same exit when a
 * step has lost its purpose.
 */
import { type Command, focusElement, type Next } from "@ferrune/interface/runtime"
import type { BrowserState, ThemeId } from "@ferrune/protocol"
import { sendAction, sendCommand, wait } from "../../../bridge/index.ts"
import { arcPresence } from "../../arc-import/index.ts"
import { chromiumPresence } from "../../chromium-import/index.ts"
import { arcSelection, chromiumChoice, type Model, nextStep, primaryAction, sharesUsage } from "./steps.ts"

type ArcPart = "arcTabs" | "arcSignIns" | "arcExtensions"
type ChromiumPart = "chromiumBookmarks" | "chromiumHistory"

export type Message =
  | { readonly _tag: "ChangedBrowserState"; readonly state: BrowserState }
  | { readonly _tag: "RequestedPrimaryAction" }
  | { readonly _tag: "ClickedNotNow" }
  | { readonly _tag: "ClickedArcPart"; readonly part: ArcPart }
  | { readonly _tag: "ClickedChromiumPart"; readonly part: ChromiumPart }
  | { readonly _tag: "ClickedChromiumProfile"; readonly id: string }
  | { readonly _tag: "ClickedTheme"; readonly id: ThemeId }
  | { readonly _tag: "ClickedShareUsage" }
  | { readonly _tag: "ClickedPrivacyPolicy" }
  | { readonly _tag: "CompletedWaitForStepExit" }

/** A rehearsal draws every step, and does nothing. */
export type Args = { readonly rehearsing: boolean }
type Step = Next<Model, Message, "Finished">

/**
 * The view puts this name on the step's group and `focusElement` looks for it, so both must use
 * the same constant.
 */
export const STEP = "Onboarding.step"
/**
 * How long the step keeps its `leaving` class before the next one is entered.
 */
const STEP_EXIT_MS = 170

export const initial: Model = {
  browser: null,
  step: "Welcome",
  leaving: false,
  arcTabs: true,
  arcSignIns: true,
  arcExtensions: true,
  shareUsage: null,
  importing: false,
  chromiumPicked: null,
  chromiumBookmarks: true,
  chromiumHistory: true,
  chromiumImporting: false,
  finished: false,
}

const waitForStepExit = wait("onboarding/WaitForStepExit")(
  { millis: STEP_EXIT_MS },
  () => ({ _tag: "CompletedWaitForStepExit" }) as const,
)

/**
 * Commands in `before` are sent along with the move, and are dropped with it if the step is
 * already leaving. The last step finishes at once, without the exit wait.
 */
const advance = (model: Model, ...before: ReadonlyArray<Command<Message>>): Step => {
  if (model.leaving || model.finished) return [model]
  return nextStep(model) === undefined
    ? [{ ...model, leaving: true, finished: true }, before, "Finished"]
    : [{ ...model, leaving: true }, [...before, waitForStepExit]]
}

/** The next step is chosen only now, since a scan may have ended meanwhile. */
const enterNextStep = (model: Model): Step => {
  // A wait that completes when no step is leaving has nothing to swap.
  if (!model.leaving || model.finished) return [model]
  const step = nextStep(model)
  // The end can also come here: if the browser becomes the default while Theme fades out, no step
  // is left to enter.
  return step === undefined
    ? [{ ...model, finished: true }, [], "Finished"]
    : [{ ...model, step, leaving: false }, [focusElement(STEP)]]
}

/**
 * Only the import steps can lose their purpose this way. The last step stays open when the browser
 * becomes the default and changes its words instead.
 */
const isGone = ({ step }: Model, state: BrowserState): boolean =>
  (step === "Arc" && arcPresence(state) === "Absent") || (step === "Chromium" && chromiumPresence(state) === "Absent")

const follow = (before: Model, state: BrowserState, rehearsing: boolean): Step => {
  // A request counts as pending only while the state still says `Ready`. An unrelated change keeps
  // the flag; the first `Importing` or `Done` clears it, and the state speaks for itself from then
  // on.
  const model = {
    ...before,
    browser: state,
    importing: before.importing && state.arcImport?._tag === "Ready",
    chromiumImporting: before.chromiumImporting && state.chromiumImport?._tag === "Ready",
  }
  // Passes the updated model, so the new state is kept even if the step is already leaving and
  // `advance` does nothing more.
  if (isGone(model, state)) return advance(model)
  // The step is first drawn with this state, so it can't be focused sooner. A rehearsal must not
  // take the focus.
  return before.browser === null && !rehearsing ? [model, [focusElement(STEP)]] : [model]
}

const act = (model: Model): Step => {
  switch (primaryAction(model).kind) {
    case "Advance": {
      // Going on from Welcome reports the switch as shown, touched or not. Without a browser state
      // `sharesUsage` is false, and sending that would record a refusal nobody made.
      const asked = model.step === "Welcome" && model.browser !== null
      return advance(model, ...(asked ? [sendCommand({ _tag: "SetUsageSharing", enabled: sharesUsage(model) })] : []))
    }
    case "Import": {
      const selection = arcSelection(model)
      // `primaryAction` gives "Import" only when there is a selection, so this mainly satisfies
      // the type.
      if (selection === undefined) return [model]
      return [{ ...model, importing: true }, [sendCommand({ _tag: "ImportFromArc", selection })]]
    }
    case "ImportChromium": {
      const choice = chromiumChoice(model)
      if (choice === undefined) return [model]
      const { selection } = choice
      return [{ ...model, chromiumImporting: true }, [sendCommand({ _tag: "ImportFromChromium", selection })]]
    }
    // Stays on the step: once a state reports the browser as the default, the button turns into
    // one that goes on.
    case "MakeDefault":
      return [model, [sendAction("MakeDefaultBrowser")]]
    case "Wait":
      return [model]
  }
}

export const update = (model: Model, message: Message, { rehearsing }: Args): Step => {
  const { leaving, finished, importing, chromiumImporting } = model
  switch (message._tag) {
    case "ChangedBrowserState":
      return follow(model, message.state, rehearsing)
    case "RequestedPrimaryAction":
      return leaving || finished ? [model] : act(model)
    case "ClickedNotNow":
      return advance(model)
    case "CompletedWaitForStepExit":
      return enterNextStep(model)
    case "ClickedArcPart":
      // The picks are locked once the import is asked for, so the step keeps showing what was
      // sent.
      return [importing || leaving ? model : { ...model, [message.part]: !model[message.part] }]
    case "ClickedChromiumPart":
      return [chromiumImporting || leaving ? model : { ...model, [message.part]: !model[message.part] }]
    case "ClickedChromiumProfile":
      return [chromiumImporting || leaving ? model : { ...model, chromiumPicked: message.id }]
    case "ClickedShareUsage":
      // Flips the value the user sees rather than the stored null. For someone never asked that is
      // on, so the first click stores false.
      return [leaving || model.browser === null ? model : { ...model, shareUsage: !sharesUsage(model) }]
    case "ClickedPrivacyPolicy":
      return [model, leaving ? [] : [sendCommand({ _tag: "ShowPrivacyPolicy" })]]
    case "ClickedTheme":
      // The model is unchanged; the choice shows when the browser state comes back with the new
      // theme.
      return [model, leaving ? [] : [sendCommand({ _tag: "SelectTheme", id: message.id })]]
    default:
      // Fails to type-check if a message is added without a case.
      return message satisfies never
  }
}
