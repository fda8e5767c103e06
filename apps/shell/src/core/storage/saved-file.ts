import { join } from "node:path"
import { Effect, Option, Schema } from "effect"
import { listOf, type Readability, type Readable, wholly } from "./readability.ts"
import type { Storage } from "./storage.ts"

/** One settings or session file: the folder is the caller's. */
export interface SavedFile<Read, Written = Read> {
  readonly name: string
  /** Never fails; what is missing or doesn't read gives the defaults. */
  readonly read: (text: string | undefined) => Read
  readonly readable: Readable
  readonly write: (record: Written) => string
}

export const decodeJson = <Value, Encoded>(
  schema: Schema.Codec<Value, Encoded>,
): ((text: string | undefined) => Option.Option<Value>) => Schema.decodeUnknownOption(Schema.fromJsonString(schema))

interface RecordFile<Json, Encoded, Value> {
  readonly schema: Schema.Codec<Json, Encoded>
  readonly missing: Value
  readonly unreadable?: Value
  readonly read: (json: Json) => Value
}

/** A file that reads as one record or not at all. */
export const recordFile = <Json, Encoded, Value>(
  name: string,
  { schema, missing, unreadable = missing, read }: RecordFile<Json, Encoded, Value>,
): SavedFile<Value> => {
  const decode = decodeJson(schema)
  return {
    name,
    read: (text) =>
      text === undefined ? missing : Option.match(decode(text), { onNone: () => unreadable, onSome: read }),
    readable: wholly(decode),
    write: (record) => JSON.stringify(record),
  }
}

/** A JSON array whose entries read each by itself. */
export const listFile = <Entry>(
  name: string,
  schema: Schema.Codec<Entry, unknown>,
): SavedFile<ReadonlyArray<Entry>> => ({
  name,
  ...listOf(Schema.decodeUnknownOption(schema)),
  write: (entries) => JSON.stringify(entries),
})

/** Reads one of the saved files in a folder. */
export const loadSaved = <Read>(
  storage: Pick<Storage["Service"], "load">,
  folder: string,
  { name, readable, read }: Pick<SavedFile<Read>, "name" | "readable" | "read">,
): Effect.Effect<Read> => Effect.map(storage.load(join(folder, name), readable), read)

/** Also tells whether the file itself was there and whole. */
export const loadJudged = Effect.fnUntraced(function* <Read>(
  storage: Pick<Storage["Service"], "load">,
  folder: string,
  file: Pick<SavedFile<Read>, "name" | "readable" | "read">,
) {
  // The file itself is always judged first, and its backup by the same test.
  let verdict: Readability | undefined
  const readable: Readable = (text) => {
    const found = file.readable(text)
    verdict ??= found
    return found
  }
  const value = yield* loadSaved(storage, folder, { ...file, readable })
  return { value, whole: verdict === "Whole" }
})
