/*
 * Picks a free name and icon for a new profile, and steps between profile indexes without
 * wrapping.
 */
import { PROFILE_GLYPHS, type ProfileIcon } from "./sidebar.ts"

export const nextProfileName = (taken: ReadonlyArray<string>): string => {
  // Gaps stay unfilled: ["Profile 2"] starts at 2, finds it taken and gives "Profile 3".
  let number = taken.length + 1
  while (taken.includes(`Profile ${number}`)) number++
  return `Profile ${number}`
}

export const nextProfileIcon = (taken: ReadonlyArray<ProfileIcon>): ProfileIcon => {
  const used = new Set(taken.map((icon) => (icon._tag === "Glyph" ? icon.name : null)))
  return { _tag: "Glyph", name: PROFILE_GLYPHS.find((name) => !used.has(name)) ?? "star" }
}

export const profileStep = (index: number, count: number, step: number): number | null => {
  const next = index + step
  return next >= 0 && next < count ? next : null
}
