import { type Effect, Schema } from "effect"
import type { Command, Request } from "./command.ts"

const id = Schema.Int

/** What an engine behind a line tells. The number is the page's or the window's, unless said otherwise. */
export const Event = Schema.Union([
  Schema.TaggedStruct("Ready", { id }),
  /** The page can't be made, or a load failed. */
  Schema.TaggedStruct("Failed", { id, message: Schema.String }),
  Schema.TaggedStruct("Start", { id }),
  Schema.TaggedStruct("Commit", { id, url: Schema.String }),
  /** The address changed within the document. */
  Schema.TaggedStruct("InPage", { id, url: Schema.String }),
  Schema.TaggedStruct("Title", { id, title: Schema.String }),
  Schema.TaggedStruct("Finish", { id }),
  Schema.TaggedStruct("Crash", { id }),
  Schema.TaggedStruct("Focus", { id }),
  Schema.TaggedStruct("Open", { id, url: Schema.String }),
  Schema.TaggedStruct("Close", { id }),
  Schema.TaggedStruct("Size", { id, width: Schema.Finite, height: Schema.Finite }),
  Schema.TaggedStruct("Key", { id, active: Schema.Boolean }),
  Schema.TaggedStruct("FullScreen", { id, value: Schema.Boolean }),
  Schema.TaggedStruct("Message", { id, channel: Schema.String, payload: Schema.Json }),
  /** The number is the request's. */
  Schema.TaggedStruct("Result", { id, value: Schema.Json, error: Schema.optionalKey(Schema.String) }),
  /** The number is the question's. */
  Schema.TaggedStruct("Resource", { id, url: Schema.String }),
  Schema.TaggedStruct("Found", { id, request: Schema.Int, found: Schema.Boolean }),
  Schema.TaggedStruct("Shortcut", { id, key: Schema.String }),
  Schema.TaggedStruct("KeyDown", { id, key: Schema.String }),
])
export type Event = typeof Event.Type

export class RequestFailed extends Schema.TaggedError<RequestFailed>()("RequestFailed", { cause: Schema.Defect() }) {}

/** A page engine that takes commands and tells events, each as one line of text. */
export interface Transport {
  readonly name: string
  readonly isolatedWorlds: boolean
  /** The answer removes the listener. */
  readonly listen: (listener: (event: Event) => void) => () => void
  readonly send: (command: Command) => void
  readonly request: (request: Request) => Effect.Effect<unknown, RequestFailed>
  readonly quit: () => void
}
