/*
 * Holds the choices made in the Arc import sheet and turns clicks, Enter and changes of the
 * browser state into a new model and commands. The library itself stays in the browser state; the
 * model only remembers what was left out and whether an import was asked for. A message goes
 * through update, while a new browser state goes through followed, which ends the waiting that
 * startImport began.
 */
import { drawInTransition, focusElement } from "@ferrune/interface/runtime"
import type { ArcLibrary, BrowserState } from "@ferrune/protocol"
import { sendCloseOverlay, sendCommand } from "../../bridge/index.ts"
import type { LayerModel, LayerNext } from "../layer/index.ts"
import { arcSelectionOf, extensionsToInstall, type LeftOut, nothingPicked, nothingToBring } from "./library.ts"

/**
 * Choices are kept as what is left out, so anything a scan finds is picked until it is clicked
 * away.
 */
export type Own = LeftOut & {
  /** Asked for, until the state says more. */
  readonly importing: boolean
}

export type ArcMessage =
  | { readonly _tag: "ClickedFavorites" }
  | { readonly _tag: "ClickedSpace"; readonly id: string }
  | { readonly _tag: "ClickedSignIns" }
  | { readonly _tag: "ClickedExtensions" }
  | { readonly _tag: "ClickedExtension"; readonly id: string }
  | { readonly _tag: "ClickedImport" }
  | { readonly _tag: "ClickedTryAgain" }
  | { readonly _tag: "ClickedStop" }
  | { readonly _tag: "PressedEnter" }

type Model = LayerModel<Own>
type Step = LayerNext<Own, ArcMessage>

export const SHEET = "ArcImport"
export const UNTOUCHED: Own = {
  leftFavorites: false,
  leftSpaces: [],
  leftCookies: false,
  leftExtensions: [],
  importing: false,
}

/**
 * Gives the library only in the Ready stage, so the functions that need one do nothing in the
 * others.
 */
export const foundLibrary = (state: BrowserState | null): ArcLibrary | undefined =>
  state?.arcImport?._tag === "Ready" ? state.arcImport.library : undefined

const stepOf = ({ arcImport }: BrowserState) => (arcImport?._tag === "Importing" ? arcImport.step : undefined)

/** The sheet grows and shrinks with what it has to say. */
export const followed = (model: Model, before: BrowserState): Step => {
  const { browser } = model
  if (browser === null) return [model]
  // The importing flag only bridges the time between the click and the next stage. Left true, it
  // would keep startImport and pick from doing anything once a library is Ready again.
  if (browser.arcImport?._tag !== before.arcImport?._tag)
    return [{ ...model, importing: false }, [drawInTransition("import"), focusElement(`${SHEET}.sheet`)]]
  // The stage is the same here. A new step of a running import is drawn in with a transition but
  // leaves the focus alone; outside Importing both steps are undefined and nothing happens.
  return stepOf(browser) === stepOf(before) ? [model] : [model, [drawInTransition("import")]]
}

const flipped = (ids: ReadonlyArray<string>, id: string): ReadonlyArray<string> =>
  ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id]

/** Any that is left out comes along after all; otherwise all of them stay. */
const flipExtensions = (model: Model): Model => {
  const library = foundLibrary(model.browser)
  if (library === undefined) return model
  const ids = extensionsToInstall(library).map(({ id }) => id)
  // With a and b installable, leaving out only a gives an empty list, and a second click then
  // leaves out both. Ids that are no longer installable don't count in the check and are dropped
  // either way.
  return { ...model, leftExtensions: ids.some((id) => model.leftExtensions.includes(id)) ? [] : ids }
}

const startImport = (model: Model): Step => {
  const library = foundLibrary(model.browser)
  // The browser state still says Ready just after the click, so the flag is what keeps a second
  // click or Enter from sending the import twice.
  if (library === undefined || model.importing) return [model]
  const selection = arcSelectionOf(model, library)
  if (nothingPicked(selection, library)) return [model]
  return [{ ...model, importing: true }, [sendCommand({ _tag: "ImportFromArc", selection })]]
}

const scanAgain = sendCommand({ _tag: "OpenArcImport" })

const pressEnter = (model: Model): Step => {
  const stage = model.browser?.arcImport
  switch (stage?._tag) {
    case "Ready":
      // Enter does what the stage allows: it closes where nothing is left to bring, imports where
      // something is, and scans again after a failure. While a scan or an import runs it does
      // nothing.
      return nothingToBring(stage.library) ? [model, [sendCloseOverlay]] : startImport(model)
    case "NotFound":
    case "Done":
      return [model, [sendCloseOverlay]]
    case "Failed":
      return [model, [scanAgain]]
    default:
      return [model]
  }
}

/**
 * Once the import is asked for the choices are frozen, so the sheet keeps showing the selection
 * that was sent.
 */
const pick = (model: Model, change: Partial<LeftOut>): Step => [model.importing ? model : { ...model, ...change }]

export const update = (model: Model, message: ArcMessage): Step => {
  switch (message._tag) {
    case "ClickedFavorites":
      return pick(model, { leftFavorites: !model.leftFavorites })
    case "ClickedSpace":
      return pick(model, { leftSpaces: flipped(model.leftSpaces, message.id) })
    case "ClickedSignIns":
      return pick(model, { leftCookies: !model.leftCookies })
    case "ClickedExtensions":
      // Only the list is taken from flipExtensions, so that pick can still refuse the change
      // during an import.
      return pick(model, { leftExtensions: flipExtensions(model).leftExtensions })
    case "ClickedExtension":
      return pick(model, { leftExtensions: flipped(model.leftExtensions, message.id) })
    case "ClickedImport":
      return startImport(model)
    case "ClickedTryAgain":
      return [model, [scanAgain]]
    case "ClickedStop":
      return [model, [sendCloseOverlay, sendCommand({ _tag: "StopImport" })]]
    case "PressedEnter":
      return pressEnter(model)
    default:
      return message satisfies never
  }
}
