/*
 * Describes folders whose items come from a source, such as pull requests, and matches open tabs
 * to those items. isItemTab reduces both addresses with pageOf and then compares them as plain
 * text, so the case of letters counts.
 */
import { Schema } from "effect"
import { LiveFolderId, ProfileId } from "../identifiers.ts"

export const LiveFolderSource = Schema.Literals(["GitHubPullRequests"])
export type LiveFolderSource = typeof LiveFolderSource.Type

export const LiveFolderStatus = Schema.Literals(["SignedOut", "Loading", "Ready", "Failed"])
export type LiveFolderStatus = typeof LiveFolderStatus.Type

export const PullRequestRole = Schema.Literals(["Author", "Reviewer"])
export type PullRequestRole = typeof PullRequestRole.Type

export const LiveFolderItem = Schema.Struct({
  url: Schema.String,
  title: Schema.String,
  repository: Schema.String,
  number: Schema.Int,
  role: PullRequestRole,
  draft: Schema.Boolean,
})
export type LiveFolderItem = typeof LiveFolderItem.Type

export const LiveFolder = Schema.Struct({
  id: LiveFolderId,
  profile: ProfileId,
  source: LiveFolderSource,
  name: Schema.String,
  collapsed: Schema.Boolean,
  status: LiveFolderStatus,
  error: Schema.NullOr(Schema.String),
  items: Schema.Array(LiveFolderItem),
})
export type LiveFolder = typeof LiveFolder.Type

/**
 * Another source needs a name here before the code compiles.
 */
const NAMES: Record<LiveFolderSource, string> = { GitHubPullRequests: "Pull Requests" }

export const liveFolderName = (source: LiveFolderSource): string => NAMES[source]

const pageOf = (url: string): string => {
  const page = url.split(/[?#]/, 1)[0] ?? ""
  let end = page.length
  // Stops at an empty text too, since the index -1 gives undefined.
  while (page[end - 1] === "/") end--
  return page.slice(0, end)
}

/** Whether a tab shows an item's page or one below it. */
export const isItemTab = (itemUrl: string, tabUrl: string): boolean => {
  const item = pageOf(itemUrl)
  const tab = pageOf(tabUrl)
  // The added slash keeps ".../pull/123" from passing as a page below ".../pull/12", while
  // ".../pull/12/files" does.
  return tab === item || tab.startsWith(`${item}/`)
}
