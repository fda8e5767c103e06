import { Schema } from "effect"

export const AppIcon = Schema.Literals([
  "Default",
  "Gold",
  "GoldOnyx",
  "Chrome",
  "ChromeOnyx",
  "RoseGold",
  "Pearl",
  "Holo",
  "Obsidian",
  "Glass",
  "Midnight",
  "Ember",
  "Forest",
])
export type AppIcon = typeof AppIcon.Type
