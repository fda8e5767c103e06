/*
 * Draws the interface's icons: glyphs and profile shapes share one SVG frame, emoji are set as
 * text, and site icons are left to `Favicon`. The SVGs, emoji and mark are hidden from screen
 * readers, so the control around them has to carry the name.
 */
import type { Profile, ProfileIcon } from "@ferrune/protocol"
import { Favicon } from "./favicon.tsx"
import { GLYPHS, type Glyph, PROFILE_SHAPES } from "./glyphs.ts"
import { type Entry, initialOf } from "./labels.ts"

const shape = (classes: string, path: string) => (
  <svg class={classes} viewBox="0 0 24 24" aria-hidden="true">
    <path d={path} />
  </svg>
)

export const glyphIcon = (name: Glyph) => shape(`icon icon-${name}`, GLYPHS[name])

export const profileIcon = (icon: ProfileIcon) =>
  icon._tag === "Glyph" ? (
    shape("icon", PROFILE_SHAPES[icon.name])
  ) : (
    <span class="profile-emoji" aria-hidden="true">
      {icon.emoji}
    </span>
  )

export const privateIcon = () => shape("icon", PROFILE_SHAPES.private)

/**
 * Being private outranks the icon that the profile has set.
 */
export const profileGlyph = (profile: Pick<Profile, "private" | "icon">) =>
  profile.private ? privateIcon() : profileIcon(profile.icon)

export const markIcon = () => <span class="mark" aria-hidden="true" />

export const faviconIcon = (entry: Entry) => (
  <Favicon address={entry.favicon} initial={initialOf(entry)} loading={entry.loading} />
)
