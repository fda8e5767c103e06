import { shownIdsOf } from "@ferrune/browser-state"
import type { TabId } from "@ferrune/protocol"
import type { Variables } from "../context.ts"
import type { TabRecord } from "../state/records.ts"

type Shown = Pick<Variables, "tabs" | "profile">

/** The tabs on screen, from left to right. */
export const shownTabs = ({ tabs, profile }: Shown): ReadonlyArray<TabRecord> =>
  shownIdsOf(profile).flatMap((id) => tabs.get(id) ?? [])

export const isShown = ({ profile }: Shown, id: TabId): boolean => shownIdsOf(profile).includes(id)

/** The tabs that each profile shows, or would show if it were the shown one. */
export const currentIds = ({ profiles }: Pick<Variables, "profiles">): ReadonlySet<TabId> =>
  new Set(profiles.flatMap(shownIdsOf))
