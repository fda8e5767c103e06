/*
 * Draws the bar at the foot of the sidebar: downloads and support on one side, the profiles in the
 * middle, the New button on the other. Its own buttons just send messages, and what is open is
 * read from the browser's overlays. The support button is left out where no address for it is set.
 */
import { IconButton } from "@ferrune/interface/kit"
import { named } from "@ferrune/interface/runtime"
import { hasOverlay, supportUrl } from "@ferrune/protocol"
import { classList } from "../class-list.ts"
import { ProfileSwitcher } from "../profiles/profile-switcher.tsx"
import type { RegionProps } from "../rules.ts"
import { Bucket } from "./bucket.tsx"

const NewButton = ({ model: { browser }, send }: RegionProps) => {
  // The name given to the button below is the one by which sidebarRules measures it to place the
  // menu.
  const open = hasOverlay(browser ?? undefined, "NewMenu")
  return (
    <IconButton
      icon="plus"
      label="New"
      class={classList({ open })}
      aria-haspopup="menu"
      aria-expanded={open}
      {...named("App.newMenu")}
      onClick={() => send({ _tag: "ClickedNew" })}
    />
  )
}

export const BottomBar = ({ model, send }: RegionProps) => (
  <footer class="bottom-bar">
    <div>
      <Bucket model={model} send={send} />
      {supportUrl === "" ? null : (
        <IconButton
          icon="chat"
          label="Support Ferrune"
          onClick={() => send({ _tag: "ClickedFerruneApp", url: supportUrl })}
        />
      )}
    </div>
    <ProfileSwitcher model={model} />
    <div>
      <NewButton model={model} send={send} />
    </div>
  </footer>
)
