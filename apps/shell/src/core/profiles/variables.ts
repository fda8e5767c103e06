import type { ClearingState, ProfileId, RadedPreferences, SyncStatus } from "@ferrune/protocol"
import { Semaphore } from "effect"
import type { ProfileRecord } from "../state/records.ts"
import type { Settings } from "../state/settings.ts"
import type { PopupListener } from "./extension-events.ts"

/** What is known of the profiles at any moment. */
export const profileVariables = ({ profiles, themes, raded }: Settings) => ({
  /** Every public profile in the saved order, the private one last. */
  all: [] as ReadonlyArray<ProfileRecord>,
  lastPublic: profiles.active,
  themes,
  /** What each profile shows on its home page. */
  radedPreferences: new Map<ProfileId, RadedPreferences>(raded),
  /** Null where the system offers no sync. */
  syncStatus: null as SyncStatus | null,
  clearing: null as ClearingState | null,
  /** Called with each extension popup of a public profile. */
  popupListeners: new Set<PopupListener>(),
  /** Profiles come into being one at a time. */
  starts: Semaphore.makeUnsafe(1),
})
