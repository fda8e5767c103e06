import { Schema, Struct } from "effect"
import { BrowserState } from "./browser-state.ts"
import { TabId } from "./identifiers.ts"
import { Tab } from "./sidebar.ts"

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
