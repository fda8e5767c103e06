import { Option, Schema } from "effect"

/** How much of a file's text reads; `Partial` is a list of which some entries are lost. */
export type Readability = "Whole" | "Partial" | "Unreadable"

export type Readable = (text: string) => Readability

export const wholly =
  (decode: (text: string) => Option.Option<unknown>): Readable =>
  (text) =>
    Option.isSome(decode(text)) ? "Whole" : "Unreadable"

export const entryWise =
  (entries: (text: string) => Option.Option<ReadonlyArray<unknown>>, reads: (entry: unknown) => boolean): Readable =>
  (text) =>
    Option.match(entries(text), {
      onNone: () => "Unreadable",
      onSome: (found) => (found.every(reads) ? "Whole" : "Partial"),
    })

const decodeArray = Schema.decodeUnknownOption(Schema.fromJsonString(Schema.Array(Schema.Unknown)))

/** The reader and the test of a file that is a JSON array; what doesn't decode is left out. */
export const listOf = <A>(decodeEntry: (entry: unknown) => Option.Option<A>) => ({
  read: (text: string | undefined): Array<A> =>
    Option.getOrElse(decodeArray(text), () => []).flatMap((entry) => Option.toArray(decodeEntry(entry))),
  readable: entryWise(decodeArray, (entry) => Option.isSome(decodeEntry(entry))),
})
