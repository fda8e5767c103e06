/*
 * Lays the panes of all profiles side by side and lets SwipeProfiles move them. Pane decides what
 * each profile sees: the active one gets the browser's own tabs, the mods and the gestures, the
 * others their stored tabs and constants. A swipe sends the chosen id out as an order, and the
 * activeProfileId that comes back sets the index.
 */
import { WithMounts } from "@ferrune/interface/runtime"
import type { BrowserState, Profile } from "@ferrune/protocol"
import { order } from "../../bridge/index.ts"
import type { RegionProps } from "../rules.ts"
import { firstSight } from "../tabs/model.ts"
import { gesturesIn, ProfilePane } from "./profile-pane.tsx"
import { SwipeProfiles } from "./swipe-profiles.ts"

type PaneProps = RegionProps & { readonly browser: BrowserState; readonly profile: Profile }

const Pane = ({ browser, profile, model, send }: PaneProps) => {
  const active = profile.id === browser.activeProfileId
  // The browser holds the tabs of the active profile; for the others they are read from the
  // profile itself.
  const { tabs, activeTabId } = active ? browser : profile
  const { folders, groups, splits, agent, liveFolders, mods } = browser
  return (
    <ProfilePane
      profile={profile}
      active={active}
      tabs={tabs}
      activeTabId={activeTabId}
      folders={folders}
      groups={groups}
      splits={splits}
      liveFolders={liveFolders}
      mods={active ? mods : NO_MODS}
      sight={model.sights[profile.id] ?? firstSight}
      driving={agent.driving}
      {...gesturesIn(model, active)}
      send={send}
    />
  )
}

/** Mods show in the active pane alone, and the others stay as they are drawn. */
const NO_MODS: BrowserState["mods"] = []

/** The profiles side by side; the shown one is in view. */
export const ProfileTrack = ({ model, send }: RegionProps) => {
  const { browser } = model
  const profiles = browser?.profiles ?? []
  // Without a browser, or with an id that isn't in the list, findIndex answers -1, and the track
  // then stands at the first place.
  const index = Math.max(
    0,
    profiles.findIndex(({ id }) => id === browser?.activeProfileId),
  )
  return (
    <WithMounts
      mounts={[
        SwipeProfiles({ ids: profiles.map(({ id }) => id).join(" "), index }, (id) =>
          order({ _tag: "SelectProfile", id }),
        ),
      ]}
    >
      <div class="profile-viewport">
        <div class="profile-track">
          {browser === null
            ? null
            : profiles.map((profile) => (
                <Pane key={profile.id} browser={browser} profile={profile} model={model} send={send} />
              ))}
        </div>
      </div>
    </WithMounts>
  )
}
