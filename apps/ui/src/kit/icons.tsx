/*
 * Small builders that turn a glyph name, a profile or a list entry into icon markup. Apart from
 * the favicon they are spans hidden from assistive technology, so the control around them has to
 * carry the label.
 */
import type { Profile, ProfileIcon } from "@ferrune/protocol"
import { Favicon } from "./favicon.tsx"
import type { Glyph } from "./glyphs.ts"
import { type Entry, initialOf } from "./labels.ts"

export const glyphIcon = (name: Glyph) => <span class={`icon icon-${name}`} aria-hidden="true" />

export const profileIcon = (icon: ProfileIcon) =>
  icon._tag === "Glyph" ? (
    <span class={`icon profile-glyph glyph-${icon.name}`} aria-hidden="true" />
  ) : (
    <span class="profile-emoji" aria-hidden="true">
      {icon.emoji}
    </span>
  )

export const privateIcon = () => <span class="icon profile-glyph glyph-private" aria-hidden="true" />

/**
 * A private profile gets the private glyph whatever icon it has stored.
 */
export const profileGlyph = (profile: Pick<Profile, "private" | "icon">) =>
  profile.private ? privateIcon() : profileIcon(profile.icon)

export const markIcon = () => <span class="mark" aria-hidden="true" />

export const faviconIcon = (entry: Entry) => <Favicon address={entry.favicon} initial={initialOf(entry)} />
