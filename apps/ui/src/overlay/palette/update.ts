/*
 * Turns each palette message into the next model and the commands to run. The results are not kept
 * in the model: resultsOf and resultAt work them out again from it whenever they are needed. What
 * the model does carry is the query, whether a completion may be offered and the highlighted
 * index, and a change of query puts the index back to 0. Enter and a click meet in choose, which
 * needs a known browser state to build its command.
 */
import { focusElement, revealElement } from "@ferrune/interface/runtime"
import type { BrowserState } from "@ferrune/protocol"
import { sendCommand } from "../../bridge/index.ts"
import type { LayerModel, LayerNext } from "../layer/index.ts"
import { backToTop, stepThroughList } from "../search/index.ts"
import type { PaletteMessage } from "./message.ts"
import { commandIn } from "./mod-pane.tsx"
import { type PaletteModel, resultAt, resultsOf } from "./model.ts"
import { resultCommand } from "./result-command.ts"

type Model = LayerModel<PaletteModel>
type Step = LayerNext<PaletteModel, PaletteMessage>

export const FIELD = "Palette.field"
export const HIGHLIGHTED = "Palette.highlighted"

/**
 * An index past the results, as with Enter on an empty list, sends nothing, and so does a browser
 * state that is still null.
 */
const choose = (model: Model, index: number): Step => {
  const result = resultAt(model, index)
  if (result === undefined || model.browser === null) return [model]
  return [model, [sendCommand(resultCommand(result, model.browser))]]
}

const detachMod = ({ browser }: Model) => {
  const shown = browser && commandIn(browser)
  if (!browser || !shown) return []
  return [sendCommand({ _tag: "OpenModCommand", profile: browser.activeProfileId, ...shown, detach: true })]
}

/** Back from a mod's command, the field has the keyboard again. */
export const followed = (model: Model, before: BrowserState): Step => {
  // True just for the step from a mod's command to none. Further states without a command find
  // none in `before` either, so they don't take the focus again.
  const isBack = commandIn(before) !== null && model.browser !== null && commandIn(model.browser) === null
  return [model, isBack ? [focusElement(FIELD)] : []]
}

export const update = (model: Model, message: PaletteMessage): Step => {
  switch (message._tag) {
    case "ChangedHistory":
      return [{ ...model, history: message.history }]
    case "BackMod":
      return [model, [sendCommand({ _tag: "BackModCommand" })]]
    case "DetachMod":
      return [model, detachMod(model)]
    case "UpdatedQuery": {
      // Input types such as "deleteContentBackward" turn completing off, so that a deletion isn't
      // treated like typing.
      const completing = !message.inputType.startsWith("delete")
      // backToTop is given the old index, since the new model already says 0.
      return [{ ...model, query: message.value, completing, highlighted: 0 }, backToTop(HIGHLIGHTED, model.highlighted)]
    }
    case "AcceptedCompletion": {
      const { completion } = resultsOf(model)
      return [completion === null ? model : { ...model, query: completion.text, completing: false, highlighted: 0 }]
    }
    case "PressedArrow": {
      // The highlight runs through the sections as one list: sections of 3 and 2 items give a
      // count of 5.
      const count = resultsOf(model).sections.reduce((sum, { items }) => sum + items.length, 0)
      const highlighted = stepThroughList(message.key, model.highlighted, count)
      // On null the model stays as it is and nothing is scrolled into view.
      return highlighted === null ? [model] : [{ ...model, highlighted }, [revealElement(HIGHLIGHTED)]]
    }
    case "PressedEnter":
      return choose(model, model.highlighted)
    case "HoveredResult":
      return [{ ...model, highlighted: message.index }]
    case "ClickedResult":
      return choose(model, message.index)
    default:
      return message satisfies never
  }
}
