/*
 * Decides what the browser import sheet does: a message and the current model give the next model
 * and the commands to send. The user's choices live in the model, while the stage of the import is
 * read from `model.browser`. A click on Import and the Enter key share the checks in
 * `startImport`. Once an import is asked for, `importing` holds the choices still until `followed`
 * sees the stage change and clears it.
 */
import { drawInTransition, focusElement } from "@ferrune/interface/runtime"
import type { BrowserState, ChromiumProfile } from "@ferrune/protocol"
import { sendCloseOverlay, sendCommand } from "../../bridge/index.ts"
import type { LayerModel, LayerNext } from "../layer/index.ts"
import {
  type Choice,
  chosenProfile,
  chromiumNothingPicked,
  chromiumSelectionOf,
  importableProfiles,
} from "./profiles.ts"

export type Own = Choice & {
  /** Asked for, until the state says more. */
  readonly importing: boolean
}

export type ChromiumMessage =
  | { readonly _tag: "ClickedProfile"; readonly id: string }
  | { readonly _tag: "ClickedBookmarks" }
  | { readonly _tag: "ClickedHistory" }
  | { readonly _tag: "ClickedImport" }
  | { readonly _tag: "ClickedStop" }
  | { readonly _tag: "PressedEnter" }

type Model = LayerModel<Own>
type Step = LayerNext<Own, ChromiumMessage>

export const SHEET = "ChromiumImport"
export const UNTOUCHED: Own = { picked: null, leftBookmarks: false, leftHistory: false, importing: false }

const foundProfiles = ({ chromiumImport }: BrowserState): ReadonlyArray<ChromiumProfile> =>
  chromiumImport?._tag === "Ready" ? chromiumImport.profiles : []

/** The sheet grows and shrinks with what it has to say. */
export const followed = (model: Model, before: BrowserState): Step =>
  model.browser?.chromiumImport?._tag === before.chromiumImport?._tag
    ? [model]
    : [{ ...model, importing: false }, [drawInTransition("import"), focusElement(`${SHEET}.sheet`)]]

/**
 * Returns the model untouched, with no command, when there is no browser state, no chosen profile
 * or nothing picked. Outside the "Ready" stage the list of profiles is empty.
 */
const startImport = (model: Model): Step => {
  const profile = model.browser && chosenProfile(model, foundProfiles(model.browser))
  // Covers the time between the command and the browser's answer, when a second click would
  // otherwise send the import again.
  if (!profile || model.importing) return [model]
  const selection = chromiumSelectionOf(model, profile)
  if (chromiumNothingPicked(selection)) return [model]
  return [{ ...model, importing: true }, [sendCommand({ _tag: "ImportFromChromium", selection })]]
}

/**
 * Enter closes the sheet when the import is done or no profile can be imported, starts the import
 * when one can, and does nothing in other stages.
 */
const pressEnter = (model: Model): Step => {
  const stage = model.browser?.chromiumImport
  if (stage?._tag === "Done") return [model, [sendCloseOverlay]]
  if (stage?._tag !== "Ready") return [model]
  return importableProfiles(stage.profiles).length === 0 ? [model, [sendCloseOverlay]] : startImport(model)
}

export const update = (model: Model, message: ChromiumMessage): Step => {
  switch (message._tag) {
    case "ClickedProfile":
      // While an import is asked for, the choices have to stay as they were sent.
      return [model.importing ? model : { ...model, picked: message.id }]
    case "ClickedBookmarks":
      return [model.importing ? model : { ...model, leftBookmarks: !model.leftBookmarks }]
    case "ClickedHistory":
      return [model.importing ? model : { ...model, leftHistory: !model.leftHistory }]
    case "ClickedImport":
      return startImport(model)
    case "ClickedStop":
      return [model, [sendCloseOverlay, sendCommand({ _tag: "StopImport" })]]
    case "PressedEnter":
      return pressEnter(model)
    default:
      // Fails to compile when a message tag has no case above.
      return message satisfies never
  }
}
