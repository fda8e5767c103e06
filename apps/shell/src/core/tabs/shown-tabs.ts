import { shownIdsOf } from "@ferrune/browser-state"
import type { TabId } from "@ferrune/protocol"
import type { Cores } from "../cores.ts"
import type { TabRecord } from "../state/records.ts"

type Shown = Pick<Cores, "tabs" | "profiles">

/** The tabs on screen, from left to right. */
export const shownTabs = ({ tabs: { all: tabs }, profiles: { shown: profile } }: Shown): ReadonlyArray<TabRecord> =>
  shownIdsOf(profile).flatMap((id) => tabs.get(id) ?? [])

export const isShown = ({ profiles: { shown: profile } }: Pick<Cores, "profiles">, id: TabId): boolean =>
  shownIdsOf(profile).includes(id)

/** The tabs that each profile shows, or would show if it were the shown one. */
export const currentIds = ({ profiles: { all: profiles } }: Pick<Cores, "profiles">): ReadonlySet<TabId> =>
  new Set(profiles.flatMap(shownIdsOf))
