/*
 * Draws one button for each profile and marks the current one. What a click means depends on the
 * profile: a button that isn't current carries data-select-profile and no click handler of its
 * own, while the current one opens the theme editor unless it is private. Every button also gets
 * the handlers of the profile menu.
 */
import { profileGlyph } from "@ferrune/interface/kit"
import { mount, WithMounts } from "@ferrune/interface/runtime"
import { hasOverlay, type Profile } from "@ferrune/protocol"
import { act } from "../../bridge/index.ts"
import { classList } from "../class-list.ts"
import type { ModelProps } from "../rules.ts"
import { opensProfileMenu } from "./profile-header.tsx"

/** Scrolls the shown profile into view, where there are more than the bar has room for. */
const RevealCurrent = mount("profiles/RevealCurrent", (button, { current }: { readonly current: boolean }) => {
  // With "nearest" a button that is already in full view causes no scrolling.
  if (current) button.scrollIntoView({ block: "nearest", inline: "nearest" })
  return { end: () => {} }
})

type ProfileButtonProps = ModelProps & { readonly profile: Profile }

const ProfileButton = ({ profile, model: { browser } }: ProfileButtonProps) => {
  const { id, name } = profile
  const current = id === browser?.activeProfileId
  // A current profile named Work gets the title "Work: Edit Theme"; if it is private or not
  // current, the title is just "Work" and a click does nothing here.
  const themed = current && !profile.private
  const editing = current && hasOverlay(browser ?? undefined, "ThemeEditor")
  return (
    <WithMounts mounts={[RevealCurrent({ current })]}>
      <button
        type="button"
        class={classList({ current, private: profile.private, editing }, "icon-button ink")}
        title={themed ? `${name}: Edit Theme` : name}
        aria-label={name}
        aria-current={current}
        {...(current ? {} : { "data-select-profile": id })}
        onClick={themed ? () => act("EditTheme") : undefined}
        {...opensProfileMenu(id)}
      >
        {profileGlyph(profile)}
      </button>
    </WithMounts>
  )
}

export const ProfileSwitcher = ({ model }: ModelProps) => (
  <nav class="profile-switcher" aria-label="Profiles">
    {model.browser?.profiles.map((profile) => (
      <ProfileButton key={profile.id} profile={profile} model={model} />
    ))}
  </nav>
)
