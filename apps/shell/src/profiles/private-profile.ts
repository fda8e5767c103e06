import { PRIVATE_THEME_ID, ProfileId } from "@ferrune/protocol"
import type { ProfileMeta } from "./saved-profiles.ts"

export const PRIVATE_PROFILE_NAME = "Private"

export const privateProfileId = (suffix: string): ProfileId => ProfileId.make(`private-${suffix}`)

export const privateProfileMeta = (id: ProfileId): ProfileMeta => ({
  id,
  name: PRIVATE_PROFILE_NAME,
  themeId: PRIVATE_THEME_ID,
  icon: { _tag: "Glyph", name: "moon" },
})
