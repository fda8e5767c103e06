/*
 * Recognizes the addresses that stand for the settings and finds the section they mean.
 * settingsPageOf tries the extension store first, then splits the address into host and path and
 * looks the path up by name.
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

/**
 * A null section means the settings as such, with no section named or none known by that name.
 */
export interface SettingsPage {
  readonly section: SettingsSection | null
}

const EXTENSION_STORE = /^vesk:\/\/store\/?$/i
const BROWSER_PAGE = /^(?:vesk|chrome):\/\/([\w-]+)(?:\/([\w-]*))?\/?(?:[?#].*)?$/is

/**
 * Keyed in lower case, since the path is lowered before the lookup.
 */
const SECTIONS: ReadonlyMap<string, SettingsSection> = new Map(
  SettingsSection.literals.map((section) => [section.toLowerCase(), section]),
)

/** Where the settings that Chromium users know by address are found here. */
export const CHROME_SETTINGS: ReadonlyMap<string, SettingsSection> = new Map([
  ["appearance", "Appearance"],
  ["search", "General"],
  ["privacy", "Privacy"],
  ["clearbrowserdata", "Privacy"],
  ["content", "Privacy"],
  ["people", "Profiles"],
  ["help", "About"],
])

/** The settings that an address stands for; null for every other address. */
export const settingsPageOf = (address: string): SettingsPage | null => {
  const text = address.trim()
  if (EXTENSION_STORE.test(text)) return { section: "Extensions" }
  // Without a match both parts are empty, which the host checks below turn into null.
  const [, host = "", path = ""] = BROWSER_PAGE.exec(text) ?? []
  if (host.toLowerCase() === "extensions") return { section: "Extensions" }
  if (host.toLowerCase() !== "settings") return null
  const name = path.toLowerCase()
  // The sections' own names win over those from Chromium.
  return { section: SECTIONS.get(name) ?? CHROME_SETTINGS.get(name) ?? null }
}
