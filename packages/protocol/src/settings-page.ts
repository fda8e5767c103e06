/*
 * Names the sections of the settings as a closed set of strings.
 */
import { Schema } from "effect"

export const SettingsSection = Schema.Literals([
  "General",
  "Appearance",
  "Profiles",
  "Extensions",
  "Privacy",
  "Agents",
  "About",
])
export type SettingsSection = typeof SettingsSection.Type
