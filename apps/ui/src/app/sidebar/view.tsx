/*
 * Draws the sidebar and the strip at its edge from the model. The components here keep no state of
 * their own: each works out what it shows from the props it gets. Clicks handled here go straight
 * over the bridge with `order` or `act`, while `send` is passed on to the parts that report to the
 * app itself. The order of the parts within the aside is also their reading and tab order.
 */
import { markIcon, systemWindowButtons } from "@ferrune/interface/kit"
import { WithMounts } from "@ferrune/interface/runtime"
import { act, order } from "../../bridge/index.ts"
import { SidebarBars } from "../address-bar/view.tsx"
import { classList } from "../class-list.ts"
import { beyondDropTargets } from "../drag/drag-and-drop.ts"
import { ForgetHover } from "../drag/forget-hover.ts"
import { ProfileTrack } from "../profiles/profile-track.tsx"
import type { ModelProps, RegionProps } from "../rules.ts"
import { AgentBar } from "../status/agent-bar.tsx"
import { MediaStack } from "../status/media-stack.tsx"
import { UpdateBar } from "../status/update-bar.tsx"
import { PressSeen } from "../tabs/press-seen.ts"
import { SelectAtOnce } from "../tabs/select-at-once.ts"
import { WithWorkspace } from "../with-workspace.tsx"
import { BottomBar } from "./bottom-bar.tsx"
import { TrackSidebarEdge } from "./track-sidebar-edge.ts"

const HomeButton = ({ model: { browser } }: ModelProps) => {
  // No browser state and no active tab are different cases: the button is current only when there
  // is a state and its `activeTabId` is null.
  const current = browser !== null && browser.activeTabId === null
  return (
    <button
      type="button"
      class={classList({ current }, "home ink")}
      lang="fr"
      title="Accueil Ferrune"
      aria-label="Accueil Ferrune"
      aria-current={current ? "page" : undefined}
      onClick={() => order({ _tag: "ShowFerruneHome" })}
    >
      {markIcon()}
      <span>
        Ferrune<span class="dot">.</span>
      </span>
    </button>
  )
}

/** A private profile has none. */
const WorkspaceBlock = ({ model: { browser } }: ModelProps) => {
  // Gives undefined without a browser state and also when no profile has the active id; nothing is
  // drawn in either case.
  const profile = browser?.profiles.find(({ id }) => id === browser.activeProfileId)
  if (browser === null || profile === undefined || profile.private) return null
  return (
    <WithWorkspace
      waiting={<div class="workspace" />}
      draw={({ Workspace }) => (
        <Workspace
          profile={profile.id}
          scope={browser.workspaceId ?? ""}
          tab={browser.activeTabId ?? ""}
          tabs={browser.tabs}
          sidebarVisible={browser.sidebarVisible}
          mac={systemWindowButtons(browser)}
          sync={browser.sync}
        />
      )}
    />
  )
}

/**
 * A hidden sidebar stays in the document and is made inert, which keeps its content but takes it
 * from pointer and keyboard; the edge strip is left out instead. The comparison with false
 * matters: while there is no browser state, the sidebar isn't inert.
 */
export const Sidebar = ({ model, send }: RegionProps) => (
  <WithMounts mounts={[SelectAtOnce({}), PressSeen({}), ForgetHover({})]}>
    <aside
      class={classList({ "while-dragging": model.dragging !== null }, "sidebar")}
      inert={model.browser?.sidebarVisible === false}
      {...beyondDropTargets(send)}
    >
      <SidebarBars model={model} send={send} />
      <HomeButton model={model} />
      <WorkspaceBlock model={model} />
      <ProfileTrack model={model} send={send} />
      <AgentBar model={model} />
      <UpdateBar model={model} />
      <MediaStack model={model} />
      <BottomBar model={model} send={send} />
    </aside>
  </WithMounts>
)

/** The strip by which the sidebar is made wider; a double click gives it its first width again. */
export const SidebarEdge = ({ model, send }: RegionProps) =>
  model.browser?.sidebarVisible === false ? null : (
    <WithMounts mounts={[TrackSidebarEdge({}, send)]}>
      <div class="sidebar-edge" aria-hidden="true" onDblClick={() => act("ResetSidebarWidth")} />
    </WithMounts>
  )
