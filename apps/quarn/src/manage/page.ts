/*
 * Holds the state of the page and the one function that moves it on. `update` changes nothing in
 * place: it returns the next model and, for a refresh, the command to run. The command's result
 * comes back later as a `Refreshed` message.
 */
import type { Next } from "@ferrune/interface/runtime"
import { DEMO_WEEK } from "./demo-week.ts"
import { Refresh, type Refreshed } from "./refresh.ts"
import type { Filter, Week } from "./week.ts"

export type Model = {
  readonly week: Week
  readonly filter: Filter
  /** Where the page stands; empty at home. */
  readonly route: string
  readonly status: string
  /** Counts what replaces the week, so that an older answer can't. */
  readonly changes: number
}

export type Message =
  | { readonly _tag: "ChoseFilter"; readonly filter: Filter }
  | { readonly _tag: "Went"; readonly route: string }
  | { readonly _tag: "ClickedReset" }
  | { readonly _tag: "ClickedRefresh" }
  | { readonly _tag: "Refreshed"; readonly number: number; readonly answer: Refreshed }

export const start: Model = {
  week: DEMO_WEEK,
  filter: "Tout",
  route: "",
  status: "Exemple hors ligne",
  changes: 0,
}

export const update = (model: Model, message: Message): Next<Model, Message> => {
  switch (message._tag) {
    case "ChoseFilter":
      return [{ ...model, filter: message.filter }]
    case "Went":
      return [{ ...model, route: message.route }]
    case "ClickedReset":
      // Counts on instead of starting again at 0: if refresh 1 is under way, the reset becomes 2
      // and answer 1 no longer fits.
      return [{ ...start, changes: model.changes + 1 }]
    case "ClickedRefresh": {
      const number = model.changes + 1
      const refresh = Refresh({ number }, (answer): Message => ({ _tag: "Refreshed", number, answer }))
      return [{ ...start, week: {}, status: "Chargement…", changes: number }, [refresh]]
    }
    case "Refreshed":
      // Replaces the week and the status only; a filter or route chosen while waiting stays.
      return [message.number === model.changes ? { ...model, ...message.answer } : model]
    default:
      return message satisfies never
  }
}
