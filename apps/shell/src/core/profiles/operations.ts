import type { ActionPopup, Session } from "@ferrune/engine"
import type { ArchivedTabId, BrowsingData, History, LiveFolder, ProfileId } from "@ferrune/protocol"
import type { Effect, Scope } from "effect"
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

export interface StartedProfile {
  readonly owner: ProfileRecord
  /** Finishes the profile once its session is ready. The caller runs it. */
  readonly ready: Effect.Effect<void>
}

export interface ProfileKeeping {
  /** Builds a profile from its files. */
  readonly startProfile: (meta: ProfileMeta) => Effect.Effect<StartedProfile>
  readonly makeProfile: (
    meta: ProfileMeta,
    saved: SavedProfileState,
    isPrivate?: boolean,
  ) => Effect.Effect<StartedProfile>
  /** Shows the private profile, which it makes when there is none. */
  readonly newPrivateProfile: () => void
  /** Takes a profile out of the window and clears what its session kept; `next` is shown in its place. */
  readonly retireProfile: (
    target: ProfileRecord,
    next: ProfileRecord | undefined,
    reopenable: boolean,
  ) => Effect.Effect<void>
  readonly profileMenu: (id: ProfileId, x: number, y: number) => void
  readonly clearBrowsingData: (owner: ProfileRecord, data: BrowsingData) => void
  /** Clears what an earlier run was asked to clear and could not. */
  readonly finishClearing: Effect.Effect<void>
  readonly restoreArchived: (id: ArchivedTabId) => void
}

export type PopupListener = (session: Session, popup: ActionPopup, lifetime: Scope.Scope) => void
