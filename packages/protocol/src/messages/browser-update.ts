import { Schema, Struct } from "effect"
import { TabId } from "../identifiers.ts"
import { Tab } from "../sidebar/sidebar.ts"
import { BrowserState } from "./browser-state.ts"

/** The fields that changed, each with its whole new value. A field can't become absent this way. */
export const Fields = BrowserState.mapFields(Struct.omit(["tabs"])).mapFields(Struct.map(Schema.optionalKey))
export type Fields = typeof Fields.Type

export const BrowserUpdate = Schema.TaggedUnion({
  Snapshot: { revision: Schema.Int, state: BrowserState },
  Changes: {
    revision: Schema.Int,
    fields: Fields,
    /** The rows that are new or changed. */
    tabs: Schema.Array(Tab),
    /** Every tab's id in the new order, when tabs were added, removed or moved. */
    order: Schema.optionalKey(Schema.Array(TabId)),
  },
})
export type BrowserUpdate = typeof BrowserUpdate.Type

export interface ReceivedState {
  readonly revision: number
  readonly state: BrowserState
}

const byId = (tabs: ReadonlyArray<Tab>) => new Map(tabs.map((tab) => [tab.id, tab]))

const replaceRows = (tabs: ReadonlyArray<Tab>, changed: Map<TabId, Tab>): ReadonlyArray<Tab> | undefined => {
  const unplaced = new Map(changed)
  const rows = tabs.map((tab) => {
    const row = unplaced.get(tab.id)
    unplaced.delete(tab.id)
    return row ?? tab
  })
  return unplaced.size === 0 ? rows : undefined
}

const orderRows = (
  tabs: ReadonlyArray<Tab>,
  changed: Map<TabId, Tab>,
  order: ReadonlyArray<TabId>,
): ReadonlyArray<Tab> | undefined => {
  const candidates = new Map([...byId(tabs), ...changed])
  const rows: Array<Tab> = []
  for (const id of order) {
    const row = candidates.get(id)
    if (row === undefined) return undefined
    candidates.delete(id)
    rows.push(row)
  }
  return [...changed.keys()].some((id) => candidates.has(id)) ? undefined : rows
}

const tabsAfter = (
  tabs: ReadonlyArray<Tab>,
  update: Extract<BrowserUpdate, { _tag: "Changes" }>,
): ReadonlyArray<Tab> | undefined => {
  if (update.order === undefined && update.tabs.length === 0) return tabs
  const changed = byId(update.tabs)
  if (changed.size < update.tabs.length) return undefined
  return update.order === undefined ? replaceRows(tabs, changed) : orderRows(tabs, changed, update.order)
}

/**
 * The state after the update, or undefined for an update that doesn't fit the last accepted one:
 * the document then has to ask for a fresh start.
 */
export const applyBrowserUpdate = (
  last: ReceivedState | undefined,
  update: BrowserUpdate,
): ReceivedState | undefined => {
  if (update._tag === "Snapshot") return { revision: update.revision, state: update.state }
  if (last === undefined || update.revision !== last.revision + 1) return undefined
  const tabs = tabsAfter(last.state.tabs, update)
  return tabs && { revision: update.revision, state: { ...last.state, ...update.fields, tabs } }
}
