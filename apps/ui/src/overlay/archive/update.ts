/*
 * Keeps the query and the highlighted row of the Archive and turns messages into a new model and
 * commands. Restoring and forgetting don't touch the list here: they send a command, and the rows
 * change when a new browser state arrives and followed runs. The matches are worked out anew from
 * state and query each time, so there is no second copy to keep in step.
 */
import { focusElement, revealElement } from "@ferrune/interface/runtime"
import type { ArchiveAfter, ArchivedTab, ArchivedTabId, BrowserState } from "@ferrune/protocol"
import { sendCommand } from "../../bridge/index.ts"
import type { LayerModel, LayerNext } from "../layer/index.ts"
import { backToTop, stepThroughList } from "../search/index.ts"
import { searchArchive } from "./matches.ts"

export type ArchiveModel = {
  readonly query: string
  /**
   * An index into the matches, not into all archived tabs, so it has to be adjusted when either
   * the query or the tabs change.
   */
  readonly highlighted: number
}

export type ArchiveMessage =
  | { readonly _tag: "UpdatedQuery"; readonly value: string }
  | { readonly _tag: "PressedArrow"; readonly key: string }
  | { readonly _tag: "PressedEnter" }
  | { readonly _tag: "HoveredRow"; readonly index: number }
  | { readonly _tag: "ClickedRow"; readonly id: ArchivedTabId }
  | { readonly _tag: "ClickedForget"; readonly id: ArchivedTabId }
  | { readonly _tag: "ClickedAfter"; readonly after: ArchiveAfter }

type Model = LayerModel<ArchiveModel>
type Step = LayerNext<ArchiveModel, ArchiveMessage>

export const FIELD = "Archive.field"
export const HIGHLIGHTED = "Archive.highlighted"

export const matchesOf = (state: BrowserState, { query }: ArchiveModel): ReadonlyArray<ArchivedTab> =>
  searchArchive(state.archive.tabs, query)

/** Keeps a row highlighted when rows have gone. */
export const followed = (model: Model): Step => {
  const count = model.browser === null ? 0 : matchesOf(model.browser, model).length
  // With two rows left, a highlight of 2 becomes 1. With none left the inner minimum is -1, and
  // the outer maximum brings it back to 0.
  return [{ ...model, highlighted: Math.max(0, Math.min(model.highlighted, count - 1)) }]
}

export const update = (model: Model, message: ArchiveMessage): Step => {
  const { browser, highlighted } = model
  if (browser === null) return [model]
  switch (message._tag) {
    case "UpdatedQuery":
      // A new query reorders the rows, so the highlight returns to the best match. backToTop is
      // given the index from before the reset.
      return [{ ...model, query: message.value, highlighted: 0 }, backToTop(HIGHLIGHTED, model.highlighted)]
    case "PressedArrow": {
      const next = stepThroughList(message.key, highlighted, matchesOf(browser, model).length)
      return next === null ? [model] : [{ ...model, highlighted: next }, [revealElement(HIGHLIGHTED)]]
    }
    case "PressedEnter": {
      // With no matches the lookup gives undefined, and Enter sends nothing.
      const tab = matchesOf(browser, model)[highlighted]
      return [model, tab === undefined ? [] : [sendCommand({ _tag: "RestoreArchivedTab", id: tab.id })]]
    }
    case "HoveredRow":
      return [{ ...model, highlighted: message.index }]
    case "ClickedRow":
      return [model, [sendCommand({ _tag: "RestoreArchivedTab", id: message.id })]]
    case "ClickedForget":
      // The clicked button goes away with its row, so the focus returns to the field and the keys
      // keep working.
      return [model, [sendCommand({ _tag: "ForgetArchivedTab", id: message.id }), focusElement(FIELD)]]
    case "ClickedAfter":
      return [model, [sendCommand({ _tag: "SetArchiveAfter", after: message.after })]]
    default:
      return message satisfies never
  }
}
