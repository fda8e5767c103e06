/*
 * Holds the table from which the navigation is drawn, and the lookups that depend on its order.
 */
import type { Glyph } from "@ferrune/interface/kit"
import type { SettingsSection } from "@ferrune/protocol"

type SectionRow = {
  readonly section: SettingsSection
  readonly glyph: Glyph
  /** The colour of the tile behind the glyph. */
  readonly tint: string
  readonly name: string
}

/** In the order of the navigation, and of the arrow keys. */
export const SETTINGS_SECTIONS: ReadonlyArray<SectionRow> = [
  { section: "General", glyph: "gear", tint: "graphite", name: "Général" },
  { section: "Appearance", glyph: "brush", tint: "pink", name: "Apparence" },
  { section: "Profiles", glyph: "space", tint: "orange", name: "Profils" },
  { section: "Extensions", glyph: "puzzle", tint: "green", name: "Extensions" },
  { section: "Privacy", glyph: "lock", tint: "blue", name: "Confidentialité" },
  { section: "Agents", glyph: "agent", tint: "indigo", name: "Agents" },
  { section: "About", glyph: "sparkle", tint: "cedar", name: "À propos" },
]

/**
 * Gives -1 for a section the table lacks; requestedIn in update.ts uses that to fall back to
 * General.
 */
export const indexOfSection = (section: SettingsSection): number =>
  SETTINGS_SECTIONS.findIndex((row) => row.section === section)

/**
 * Any key but ArrowDown counts as a step back, so the caller lets only the two arrows through.
 */
export const steppedSection = (section: SettingsSection, key: string): SettingsSection => {
  const count = SETTINGS_SECTIONS.length
  // Adding count keeps the sum from going below zero before the remainder. From General at 0,
  // ArrowUp gives (0 - 1 + 7) % 7 = 6, which is About; from About, ArrowDown gives 14 % 7 = 0.
  const next = (indexOfSection(section) + (key === "ArrowDown" ? 1 : -1) + count) % count
  return SETTINGS_SECTIONS[next]?.section ?? section
}
