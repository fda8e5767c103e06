import { Option, Schema } from "effect"

const Row = Schema.Struct({ title: Schema.String, url: Schema.String, count: Schema.NullOr(Schema.Number) })
export type OverviewRow = typeof Row.Type

const decode = Schema.decodeUnknownOption(Schema.fromJsonString(Schema.Array(Row)))

/** What is under way for the client, as the assistant counts it; a count may be unknown. */
export const overviewOf = (value: string | undefined): ReadonlyArray<OverviewRow> | undefined =>
  Option.getOrUndefined(decode(value))
