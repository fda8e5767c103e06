/*
 * Holds the steps of clearing browsing data: choosing what, confirming, then waiting for the
 * outcome. Clicks go through `updateClearing`, which sends the command on confirmation and moves
 * to `Clearing`; from there `clearStepAfter` leads on, by comparing the browser's state before and
 * now. An outcome has to follow a state that said `Clearing`, so one left over from an earlier
 * round isn't taken for this one.
 */
import { type BrowserState, type BrowsingData, type ClearRange, DEFAULT_BROWSING_DATA } from "@ferrune/protocol"
import { sendCommand } from "../../bridge/index.ts"
import type { LayerModel, LayerNext } from "../layer/index.ts"

export type ClearKind = Exclude<keyof BrowsingData, "range">

export type Clearing = {
  readonly clearing: BrowsingData
  /** From `Clearing` on the main process says how it goes. */
  readonly clearStep: "Choosing" | "Confirming" | "Clearing" | "Cleared" | "Failed"
}

export type ClearingMessage =
  | { readonly _tag: "ClickedClearRange"; readonly range: ClearRange }
  | { readonly _tag: "ClickedClearKind"; readonly kind: ClearKind }
  | { readonly _tag: "ClickedClear" }
  | { readonly _tag: "ClickedConfirmClear" }
  | { readonly _tag: "ClickedCancelClear" }

export const NOT_CLEARING: Clearing = { clearing: DEFAULT_BROWSING_DATA, clearStep: "Choosing" }

export const clearsNothing = ({ history, cookies, cache, downloads }: BrowsingData): boolean =>
  !history && !cookies && !cache && !downloads

/** Says that it is done only once it is. */
export const clearStepAfter = (
  { clearStep }: Clearing,
  before: BrowserState,
  now: BrowserState,
): Clearing["clearStep"] =>
  clearStep === "Clearing" && before.clearing === "Clearing" && now.clearing ? now.clearing : clearStep

export const updateClearing = <Model extends LayerModel<Clearing>>(
  model: Model,
  message: ClearingMessage,
): readonly [Model, LayerNext<Clearing, never>[1]?] => {
  const { clearing, clearStep } = model
  // The command is out, so no click may change the choice or the step until the outcome is known.
  if (clearStep === "Clearing") return [model]
  switch (message._tag) {
    case "ClickedClearRange":
      return [{ ...model, clearing: { ...clearing, range: message.range }, clearStep: "Choosing" }]
    case "ClickedClearKind": {
      // A changed choice also takes an open question back, as that named the old choice.
      const flipped = { ...clearing, [message.kind]: !clearing[message.kind] }
      return [{ ...model, clearing: flipped, clearStep: "Choosing" }]
    }
    case "ClickedClear":
      // With nothing chosen there is nothing to ask, and the model stays as it was.
      return [clearsNothing(clearing) ? model : { ...model, clearStep: "Confirming" }]
    case "ClickedConfirmClear":
      // Counts only while the question is open, so a second click can't send the command again.
      return clearStep === "Confirming"
        ? [{ ...model, clearStep: "Clearing" }, [sendCommand({ _tag: "ClearBrowsingData", data: clearing })]]
        : [model]
    case "ClickedCancelClear":
      return [{ ...model, clearStep: "Choosing" }]
    // Fails the type check when a message is added without a case.
    default:
      return message satisfies never
  }
}
