/*
 * Holds the names, descriptions and defaults that the settings show for values defined elsewhere.
 * Most labels come from a record keyed by the value's type, so a value added to the type without a
 * label doesn't compile. Labels for search engines are worked out instead, as a custom one is
 * known only by its template.
 */
import { isSearchTemplate, SEARCH_ENGINES, type SearchEngine } from "../pages/search-engines.ts"
import type { ArchiveAfter } from "../sidebar/archive.ts"
import type { AppIcon } from "../themes/app-icon.ts"
import { type BrowsingData, ClearRange } from "./browsing-data.ts"
import type { MemorySaver } from "./memory.ts"

export const APP_ICONS: ReadonlyArray<{ readonly icon: AppIcon; readonly name: string }> = [
  { icon: "Default", name: "Ferrune" },
  { icon: "Gold", name: "Gold" },
  { icon: "GoldOnyx", name: "Gold Onyx" },
  { icon: "Chrome", name: "Chrome" },
  { icon: "ChromeOnyx", name: "Chrome Onyx" },
  { icon: "RoseGold", name: "Rose Gold" },
  { icon: "Pearl", name: "Pearl" },
  { icon: "Holo", name: "Holo" },
  { icon: "Obsidian", name: "Obsidian" },
  { icon: "Glass", name: "Glass" },
  { icon: "Midnight", name: "Midnight" },
  { icon: "Ember", name: "Ember" },
  { icon: "Forest", name: "Forest" },
]

/**
 * Taken from the schema, so the choices and their order follow it.
 */
export const CLEAR_RANGES = ClearRange.literals

/**
 * Starts with the shortest range and leaves the downloads out unless they are chosen.
 */
export const DEFAULT_BROWSING_DATA: BrowsingData = {
  range: "LastHour",
  history: true,
  cookies: true,
  cache: true,
  downloads: false,
}

const clearRangeLabels: Readonly<Record<ClearRange, string>> = {
  LastHour: "Last Hour",
  Today: "Today",
  LastWeek: "Last 7 Days",
  AllTime: "All Time",
}
export const clearRangeLabel = (range: ClearRange): string => clearRangeLabels[range]

const archiveAfterLabels: Readonly<Record<ArchiveAfter, string>> = {
  "12Hours": "12 hours",
  "24Hours": "24 hours",
  "7Days": "7 days",
  "30Days": "30 days",
}
export const archiveAfterLabel = (after: ArchiveAfter): string => archiveAfterLabels[after]

/**
 * The modes' own names serve as labels; a mode whose name isn't fit to show would need a record
 * like the others.
 */
export const memorySaverLabel = (mode: MemorySaver): string => mode

const memorySaverDescriptions: Readonly<Record<MemorySaver, string>> = {
  Off: "Tabs sleep only when the computer runs low on memory.",
  Balanced: "Tabs you have not seen for an hour or two sleep, depending on memory.",
  Maximum: "Tabs sleep after 30 minutes, and fewer stay open at once.",
}
export const memorySaverDescription = (mode: MemorySaver): string => memorySaverDescriptions[mode]

const hostOf = (template: string) => /^https?:\/\/([^/?#]+)/i.exec(template.trim())?.[1]?.toLowerCase()

export const searchEngineLabel = (engine: SearchEngine): string => {
  // A template that can't be searched with is labelled "Google" because templateOf falls back to
  // Google's for it; the two have to change together.
  if (engine._tag === "Custom") return (isSearchTemplate(engine.template) && hostOf(engine.template)) || "Google"
  return SEARCH_ENGINES.find(({ name }) => name === engine._tag)?.label ?? engine._tag
}

/** Where extensions are found; a build may name another store. */
export const WEB_STORE_URL = "https://chromewebstore.google.com/category/extensions"

/** The id in a pasted link to an extension's store page, or in a bare id. */
export const extensionIdOf = (text: string): string | null =>
  /(?:^|[/=])([a-p]{32})(?=$|[/?#&])/.exec(text.trim().toLowerCase())?.[1] ?? null
