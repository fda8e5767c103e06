/*
 * Builds the record of a running profile from its metadata, its saved state and what its caller
 * has set up for it. The tabs stay in the store: dispatch changes them there, and getters read
 * them back. Fields such as history and pins are instead set once here and belong to the record.
 */
import type { BrowserStore } from "@ferrune/browser-state"
import type { History, LiveFolder } from "@ferrune/protocol"
import type { ProfileRecord, SitePermissionDecision } from "../state/records.ts"
import type { ProfileMeta } from "./saved-profiles.ts"

/** What a profile is built from. */
export interface SavedProfileState {
  readonly liveFolders: ReadonlyArray<LiveFolder>
  /** Absent until extensions are chosen for the address bar. */
  readonly pinned: ReadonlySet<string> | undefined
  readonly decisions: ReadonlyArray<SitePermissionDecision>
  readonly history: History
}

/** What a profile without files is built from. */
export const NOTHING_SAVED: SavedProfileState = {
  liveFolders: [],
  pinned: new Set(),
  decisions: [],
  history: [],
}

/**
 * These come from neither the metadata nor the saved state, so the caller must have them ready
 * before it builds the record.
 */
type Fixed = Pick<ProfileRecord, "private" | "dir" | "session" | "scope">

export const profileRecord = (
  store: BrowserStore,
  { id, name, themeId, icon }: ProfileMeta,
  saved: SavedProfileState,
  { private: isPrivate, dir, session, scope }: Fixed,
): ProfileRecord => ({
  dispatch: store.dispatch,
  // A getter, because a plain property would keep the value that the store had when the record was
  // made.
  get order() {
    return store.state.order
  },
  get pinnedTree() {
    return store.state.pinnedTree
  },
  get activeTabId() {
    return store.state.activeTabId
  },
  get splits() {
    return store.state.splits
  },
  get closed() {
    return store.state.closed
  },
  id,
  private: isPrivate,
  name,
  themeId,
  icon,
  dir,
  session,
  extensionInstall: null,
  scope,
  liveFolders: saved.liveFolders,
  history: saved.history,
  pinned: saved.pinned ?? new Set(),
  decisions: saved.decisions,
  boosts: [],
  adding: null,
})
