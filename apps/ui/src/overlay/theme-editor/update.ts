/*
 * Turns each message of the theme editor into the next model and the commands to run. The theme is
 * read from the browser state inside the model and is not changed here: edits leave as backdrop
 * edits, bridge commands or actions. The model itself keeps what belongs to the editor, such as
 * the dragged handle, the page and the last dial values. A shuffle takes two turns: the click
 * requests random numbers, and the `Rolled` message that brings them back causes the edit.
 */
import { hapticStep } from "@ferrune/interface/kit"
import { command } from "@ferrune/interface/runtime"
import { currentTheme, nearestHandle, type Roll } from "@ferrune/interface/theme"
import type { BrowserState } from "@ferrune/protocol"
import { sendAction, sendCommand } from "../../bridge/index.ts"
import type { LayerModel, LayerNext } from "../layer/index.ts"
import { addColor, placeColor, removeColor, rollColors, sendBackdropEdit } from "./backdrop-edits.ts"
import type { Own, ThemeEditorMessage } from "./message.ts"
import { clampThemePage } from "./theme-pages.ts"

type Model = LayerModel<Own>
type Step = LayerNext<Own, ThemeEditorMessage>

/**
 * The numbers are drawn when the command runs, so handling a message involves no chance.
 */
const RollDice = command("theme/RollDice", {
  mode: "replace",
  run: (_: {}): Roll => ({ hue: Math.random(), spread: Math.random(), saturation: Math.random() }),
})
const rollDice = RollDice({}, (roll) => ({ _tag: "Rolled", ...roll }) as const)

const beginDrag = (model: Model, browser: BrowserState, point: { readonly x: number; readonly y: number }): Step => {
  // The nearest handle is held from here on and jumps to the pressed point at once, without
  // waiting for a drag.
  const dragging = nearestHandle(currentTheme(browser).backdrop.colors, point)
  return [{ ...model, dragging }, [sendBackdropEdit(browser, placeColor(dragging, point))]]
}

/** Moves the intensity or the grain, and makes its steps felt. */
const turn = (model: Model, browser: BrowserState, dial: "intensity" | "grain", value: number): Step => {
  // The step is measured from the model's last value, or from the theme's while the model has
  // none; with `??` a dial at 0 still counts as set.
  const pattern = hapticStep(model[dial] ?? currentTheme(browser).backdrop[dial], value)
  const felt = pattern === null ? [] : [sendCommand({ _tag: "PlayHaptic", pattern })]
  return [{ ...model, [dial]: value }, [sendBackdropEdit(browser, () => ({ [dial]: value })), ...felt]]
}

const follow = (model: Model, browser: BrowserState, message: ThemeEditorMessage): Step => {
  switch (message._tag) {
    case "PressedPad":
      return beginDrag(model, browser, message)
    case "DraggedPad":
      // Movement without a press before it sends nothing, because no handle is held.
      return [model, model.dragging === null ? [] : [sendBackdropEdit(browser, placeColor(model.dragging, message))]]
    case "ReleasedPad":
      return [{ ...model, dragging: null }]
    case "NudgedColor":
      return [model, [sendBackdropEdit(browser, placeColor(message.index, message))]]
    case "ClickedAddColor":
      return [model, [sendBackdropEdit(browser, addColor)]]
    case "ClickedRemoveColor":
      return [model, [sendBackdropEdit(browser, removeColor)]]
    case "ClickedShuffle":
      return [model, [rollDice]]
    case "Rolled":
      return [model, [sendBackdropEdit(browser, rollColors(message))]]
    case "ClickedMode":
      return [model, [sendCommand({ _tag: "SetThemeMode", mode: message.mode })]]
    case "ChangedIntensity":
      return turn(model, browser, "intensity", message.value)
    case "ChangedGrain":
      return turn(model, browser, "grain", message.value)
    case "ClickedTheme":
      return [model, [sendCommand({ _tag: "SelectTheme", id: message.id })]]
    case "ClickedDeleteTheme":
      return [model, [sendCommand({ _tag: "DeleteTheme", id: message.id })]]
    case "ClickedPreviousThemes":
      return [{ ...model, page: clampThemePage(browser, model.page - 1) }]
    case "ClickedNextThemes":
      return [{ ...model, page: clampThemePage(browser, model.page + 1) }]
    case "ClickedImportArcThemes":
      return [model, [sendAction("ImportArcThemes")]]
    default:
      // A message tag without a case above fails to type-check here.
      return message satisfies never
  }
}

/**
 * Messages are dropped while there is no browser state to read a theme from.
 */
export const update = (model: Model, message: ThemeEditorMessage): Step =>
  model.browser === null ? [model] : follow(model, model.browser, message)
