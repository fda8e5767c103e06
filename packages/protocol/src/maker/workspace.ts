/*
 * Describes workspace requests and replies and reads a workspace's scope from the address of a
 * management page. Both messages carry id, profile and scope, so a reply can be matched to the
 * request and workspace it belongs to. Only the request has limits on its texts.
 */
import { Schema } from "effect"
import { manageOrigin } from "./maker-addresses.ts"

/** A workspace scope: 22 characters of the Base58 alphabet. */
export const workspacePattern = /^[1-9A-HJ-NP-Za-km-z]{22}$/

export const WorkspaceOp = Schema.Literals([
  "Feed",
  "Check",
  "Search",
  "Sites",
  "Ask",
  "History",
  "Profiles",
  "Isolate",
])
export type WorkspaceOp = typeof WorkspaceOp.Type

/**
 * The limit covers the whole data address, prefix included. The pattern checks the type and the
 * alphabet, not whether the content is a real picture.
 */
const Picture = Schema.String.check(
  Schema.isMaxLength(1_398_200),
  Schema.isPattern(/^data:image\/(?:png|jpeg);base64,[A-Za-z0-9+/]+={0,2}$/),
)

/**
 * The scope repeats workspacePattern but also allows the empty text, so a change to one has to be
 * made in both.
 */
export const WorkspaceRequest = Schema.Struct({
  id: Schema.String.check(Schema.isMaxLength(64)),
  profile: Schema.String.check(Schema.isMaxLength(80)),
  scope: Schema.String.check(Schema.isPattern(/^(?:[1-9A-HJ-NP-Za-km-z]{22})?$/)),
  op: WorkspaceOp,
  text: Schema.String.check(Schema.isMaxLength(4000)),
  image: Schema.optionalKey(Picture),
})
export type WorkspaceRequest = typeof WorkspaceRequest.Type

export const WorkspaceRow = Schema.Struct({
  title: Schema.String,
  detail: Schema.String,
  url: Schema.String,
  group: Schema.String,
})
export type WorkspaceRow = typeof WorkspaceRow.Type

export const WorkspaceStatus = Schema.Literals(["ok", "login", "denied", "offline", "changed", "unavailable"])
export type WorkspaceStatus = typeof WorkspaceStatus.Type

export const WorkspaceReply = Schema.Struct({
  id: Schema.String,
  profile: Schema.String,
  scope: Schema.String,
  status: WorkspaceStatus,
  unread: Schema.Int,
  answer: Schema.String,
  rows: Schema.Array(WorkspaceRow),
})
export type WorkspaceReply = typeof WorkspaceReply.Type

/** The scope of a management page's address, or the empty text. */
export const scopeFromTab = (address: string, origin: string = manageOrigin): string => {
  // The slash after the origin keeps a longer host that starts with the same text from matching.
  const prefix = origin + "/manage/s/"
  if (origin === "" || !address.startsWith(prefix)) return ""
  // Takes what stands before the first slash, question mark or hash: "abc/crm?a=1" gives "abc",
  // which the full pattern then refuses as too short.
  const [scope = ""] = address.slice(prefix.length).split(/[/?#]/, 1)
  return workspacePattern.test(scope) ? scope : ""
}
