/*
 * Turns boosts into JSON and back. Reading goes in two steps, first the list with its entries
 * unknown, then each entry alone, so a damaged one is left out and the others stay. Text without
 * such a list reads as empty.
 */
import { Boost } from "@ferrune/protocol"
import { Option, Schema } from "effect"
import { entryWise } from "../../core/storage/readability.ts"
import { decodeJson, type SavedFile } from "../../core/storage/saved-file.ts"

const decodeFile = decodeJson(Schema.Struct({ boosts: Schema.Array(Schema.Unknown) }))
const decodeBoost = Schema.decodeUnknownOption(Boost)

const entriesOf = (text: string | undefined) => Option.map(decodeFile(text), ({ boosts }) => boosts)

export const savedBoosts: SavedFile<ReadonlyArray<Boost>> = {
  name: "boosts.json",
  read: (text) => Option.getOrElse(entriesOf(text), () => []).flatMap((entry) => Option.toArray(decodeBoost(entry))),
  readable: entryWise(entriesOf, (entry) => Option.isSome(decodeBoost(entry))),
  write: (boosts) => JSON.stringify({ boosts }),
}
