/*
 * Draws the profile's name above its tabs and gives it a menu, a place to drop things and, unless
 * the profile is private, a click that edits it. Clicks go straight over the bridge; `send` is
 * only handed on to the drop target.
 */
import { profileGlyph } from "@ferrune/interface/kit"
import type { Send } from "@ferrune/interface/runtime"
import type { Profile, ProfileId } from "@ferrune/protocol"
import { order } from "../../bridge/index.ts"
import { dropTarget } from "../drag/drag-and-drop.ts"
import type { Message } from "../message.ts"
import { pointOf } from "../point.ts"

/**
 * Returns properties to spread onto an element, so other views can offer the same menu.
 */
export const opensProfileMenu = (id: ProfileId) => ({
  onContextMenu: (event: MouseEvent) => {
    // Keeps the browser's own context menu from opening as well.
    event.preventDefault()
    order({ _tag: "ShowProfileMenu", id, ...pointOf(event) })
  },
})

type ProfileHeaderProps = { readonly profile: Profile; readonly send: Send<Message> }

/** Names the profile above its tabs. What is dropped on it is pinned first. */
export const ProfileHeader = ({ profile, send }: ProfileHeaderProps) => {
  const { id, name } = profile
  // Both forms of the header below spread these, so a private profile still takes drops and opens
  // its menu.
  const shared = {
    ...opensProfileMenu(id),
    ...dropTarget("tabs and folders", () => ({ _tag: "Pinned", folder: null, index: 0 }), send),
  }
  if (profile.private)
    return (
      <div
        class="profile-name"
        title="Private: nothing here is kept, and it all goes when you close it or quit"
        {...shared}
      >
        {profileGlyph(profile)}
        <span class="label">{name}</span>
        <small>Nothing is kept</small>
      </div>
    )
  // A click by key has no pointer place, so `pointOf` gives this button's lower left corner.
  return (
    <button
      type="button"
      class="profile-name ink"
      title={`Rename ${name} or Change Its Icon`}
      aria-haspopup="dialog"
      onClick={(event) => order({ _tag: "EditProfile", id, ...pointOf(event) })}
      {...shared}
    >
      {profileGlyph(profile)}
      <span class="label">{name}</span>
    </button>
  )
}
