import { Schema } from "effect"
import { SearchEngine, sameSearchEngine } from "../pages/search-engines.ts"
import { MemorySaver } from "../settings/memory.ts"
import { AppIcon } from "../themes/app-icon.ts"
import { AddressBarPlace } from "./layout.ts"

export const LayoutPrefs = Schema.Struct({
  sidebarWidth: Schema.Int,
  sidebarVisible: Schema.Boolean,
  addressBar: AddressBarPlace,
  windowOpacity: Schema.Finite,
  confirmQuit: Schema.Boolean,
  memorySaver: MemorySaver,
  betaUpdates: Schema.Boolean,
  searchEngine: SearchEngine,
  windowButtonsShown: Schema.Boolean,
  appIcon: AppIcon,
})
export type LayoutPrefs = typeof LayoutPrefs.Type

/** The preferences with the patch over them, or undefined when that changes nothing. */
export const changedLayout = (preferences: LayoutPrefs, patch: Partial<LayoutPrefs>): LayoutPrefs | undefined => {
  const next = { ...preferences, ...patch }
  const { searchEngine, ...others } = LayoutPrefs.fields
  const same =
    sameSearchEngine(preferences.searchEngine, next.searchEngine) &&
    (Object.keys(others) as Array<keyof typeof others>).every((name) => preferences[name] === next[name])
  return same ? undefined : next
}
