/*
 * Describes the requests for agency operations, their replies, and the preferences of the home
 * page. A request names one operation from a fixed list and bounds the length of each of its
 * texts, so an oversized one is refused on decoding. Request and reply both carry an id, by which
 * an answer can be matched to its question.
 */
import { Schema } from "effect"
import { AppIconId } from "./ferrune-apps.ts"
import { QuarnPilotId } from "./quarn.ts"

export const AgencyOp = Schema.Literals([
  "Install",
  "Vizer",
  "Directory",
  "Layout",
  "GroupClient",
  "Standalone",
  "Reader",
  "Watch",
  "Preferences",
  "Store",
  "Overview",
  "Monitor",
  "Sleep",
  "Focus",
  "Passwords",
  "Import",
  "Theme",
  "Discover",
  "Triple",
  "Compare",
  "Console",
  "Update",
  "Backup",
  "Recover",
  "Inspect",
  "Extract",
  "Capture",
  "Edit",
  "Restore",
  "Resize",
  "Share",
  "Save",
  "Recipient",
  "Ticket",
])
export type AgencyOp = typeof AgencyOp.Type

/**
 * The length counts UTF-16 units, not bytes: an emoji outside the basic plane takes two of the 200
 * in Short.
 */
const textUpTo = (longest: number) => Schema.String.check(Schema.isMaxLength(longest))
const Short = textUpTo(200)

/**
 * The first four fields must be present but may be empty, and scope is checked for its length
 * alone. The optional ones are left out when an operation has no use for them.
 */
export const AgencyRequest = Schema.Struct({
  id: Short,
  profile: Short,
  tab: Short,
  scope: Short,
  op: AgencyOp,
  text: Schema.optionalKey(textUpTo(32_000)),
  subject: Schema.optionalKey(Short),
  recipient: Schema.optionalKey(Short),
  otherUrl: Schema.optionalKey(textUpTo(4096)),
  png: Schema.optionalKey(textUpTo(22_000_000)),
})
export type AgencyRequest = typeof AgencyRequest.Type

export const AgencyReply = Schema.Struct({
  id: Short,
  ok: Schema.Boolean,
  message: Schema.String,
  value: Schema.optionalKey(Schema.String),
})
export type AgencyReply = typeof AgencyReply.Type

/**
 * Bounds the number of items, not their variety: a list that names one icon twice still passes.
 */
const atMost = <S extends Schema.Constraint>(item: S, most: number) =>
  Schema.Array(item).check(Schema.isMaxLength(most))

/** What a profile shows on its Vizer home page. Eight of the nine apps can be hidden: one always stays. */
export const RadedPreferences = Schema.Struct({
  density: Schema.Literals(["normal", "compact"]),
  hidden: atMost(AppIconId, 8),
  widgets: atMost(Schema.Literals(["priority", "work", "projects", "local"]), 4),
  library: atMost(QuarnPilotId, 3),
})
export type RadedPreferences = typeof RadedPreferences.Type
