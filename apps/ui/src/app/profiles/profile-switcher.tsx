import { hasOverlay, type Profile } from "@ferrune/protocol"
import { profileGlyph } from "../../kit/index.ts"
import { classList } from "../class-list.ts"
import type { RegionProps } from "../rules.ts"
import { opensProfileMenu } from "./profile-header.tsx"

type ProfileButtonProps = RegionProps & { readonly profile: Profile }

const ProfileButton = ({ profile, model: { browser }, send }: ProfileButtonProps) => {
  const { id, name } = profile
  const active = id === browser?.activeProfileId
  const themed = active && !profile.private
  const editing = active && hasOverlay(browser ?? undefined, "ThemeEditor")
  return (
    <button
      type="button"
      class={classList({ current: active, private: profile.private, editing }, "icon-button ink")}
      title={themed ? `${name}: Edit Theme` : name}
      aria-label={name}
      aria-current={active}
      {...(active ? {} : { "data-select-profile": id })}
      onClick={themed ? () => send({ _tag: "ClickedSpace" }) : undefined}
      {...opensProfileMenu(id, send)}
    >
      {profileGlyph(profile)}
    </button>
  )
}

export const ProfileSwitcher = ({ model, send }: RegionProps) => (
  <nav class="profile-switcher" aria-label="Profiles">
    {model.browser?.profiles.map((profile) => (
      <ProfileButton key={profile.id} profile={profile} model={model} send={send} />
    ))}
  </nav>
)
