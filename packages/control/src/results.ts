import { ActionId, Download, TabId } from "@ferrune/protocol"
import { Schema } from "effect"
import { Bytes, ImageFormat } from "./image.ts"

/** What every request that acts on a page answers. */
export const PageStatus = Schema.Struct({
  tab: TabId,
  url: Schema.String,
  title: Schema.String,
  loading: Schema.Boolean,
  /** The page went elsewhere since the request began. */
  navigated: Schema.Boolean,
  /** Its kind and its message, while one is open. */
  dialog: Schema.NullOr(Schema.String),
})
export type PageStatus = typeof PageStatus.Type

export const Snapshot = Schema.Struct({
  tab: TabId,
  url: Schema.String,
  title: Schema.String,
  snapshot: Schema.String,
  truncated: Schema.Boolean,
})
export type Snapshot = typeof Snapshot.Type

export const PageText = Schema.Struct({
  tab: TabId,
  url: Schema.String,
  text: Schema.String,
  truncated: Schema.Boolean,
})
export type PageText = typeof PageText.Type

export const CodeResult = Schema.Struct({
  /** JSON text, with each picture in it replaced by its number. */
  value: Schema.String,
  images: Schema.Array(Schema.Struct({ label: Schema.String, format: ImageFormat, image: Bytes })),
  logs: Schema.Array(Schema.String),
  ms: Schema.Int,
})
export type CodeResult = typeof CodeResult.Type

export const AgentAction = Schema.Struct({
  id: ActionId,
  title: Schema.String,
  shortcut: Schema.NullOr(Schema.String),
  available: Schema.Boolean,
})
export type AgentAction = typeof AgentAction.Type

export const ExtensionPopup = Schema.Struct({
  /** Every page request takes it as its tab. */
  tab: TabId,
  extension: Schema.String,
  name: Schema.String,
  url: Schema.String,
  title: Schema.String,
})
export type ExtensionPopup = typeof ExtensionPopup.Type

export const ExtensionLogLevel = Schema.Literals(["debug", "info", "warning", "error"])
export type ExtensionLogLevel = typeof ExtensionLogLevel.Type

export const ExtensionLog = Schema.Struct({
  seq: Schema.Int,
  time: Schema.Finite,
  level: ExtensionLogLevel,
  context: Schema.Literals(["worker", "page", "content-script"]),
  source: Schema.String,
  line: Schema.Int,
  message: Schema.String,
})
export type ExtensionLog = typeof ExtensionLog.Type

export const atLeastLevel = (level: ExtensionLogLevel, least: ExtensionLogLevel): boolean =>
  ExtensionLogLevel.literals.indexOf(level) >= ExtensionLogLevel.literals.indexOf(least)

export const AgentDownload = Schema.Struct({ ...Download.fields, path: Schema.String })
export type AgentDownload = typeof AgentDownload.Type
