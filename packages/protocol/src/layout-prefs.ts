/*
 * Joins the window, sidebar, search, memory and update preferences in one record. No field is
 * optional, so a value that lacks one is refused whole; sidebarWidth must be an integer, while
 * windowOpacity may be a fraction.
 */
import { Schema } from "effect"
import { AppIcon } from "./app-icon.ts"
import { AddressBarPlace } from "./layout.ts"
import { MemorySaver } from "./memory.ts"
import { SearchEngine } from "./search-engines.ts"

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
