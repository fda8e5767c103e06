import {
  AddressBarPlace,
  AppIcon,
  clampSidebarWidth,
  clampWindowOpacity,
  DEFAULT_MEMORY_SAVER,
  DEFAULT_SEARCH_ENGINE,
  keptSearchEngine,
  type LayoutPrefs,
  MemorySaver,
  SearchEngine,
  SIDEBAR_WIDTH,
} from "@ferrune/protocol"
import { Schema } from "effect"
import { recordFile } from "./saved-file.ts"

const LayoutJson = Schema.Struct({
  sidebarWidth: Schema.Int,
  sidebarVisible: Schema.Boolean,
  addressBar: Schema.optionalKey(AddressBarPlace),
  windowOpacity: Schema.optionalKey(Schema.Finite),
  confirmQuit: Schema.optionalKey(Schema.Boolean),
  memorySaver: Schema.optionalKey(Schema.String),
  betaUpdates: Schema.optionalKey(Schema.Boolean),
  searchEngine: Schema.optionalKey(SearchEngine),
  windowButtonsShown: Schema.optionalKey(Schema.Boolean),
  appIcon: Schema.optionalKey(Schema.String),
})

const isMemorySaver = Schema.is(MemorySaver)
const isAppIcon = Schema.is(AppIcon)

const DEFAULT_APP_ICON: AppIcon = "Default"

// Where the address bar was when there was nothing to choose.
const ADDRESS_BAR_BEFORE_CHOICE: AddressBarPlace = "TopBar"

const layoutOf = (json: typeof LayoutJson.Type): LayoutPrefs => ({
  sidebarWidth: clampSidebarWidth(json.sidebarWidth),
  sidebarVisible: json.sidebarVisible,
  addressBar: json.addressBar ?? ADDRESS_BAR_BEFORE_CHOICE,
  windowOpacity: clampWindowOpacity(json.windowOpacity ?? 1),
  confirmQuit: json.confirmQuit ?? true,
  memorySaver: isMemorySaver(json.memorySaver) ? json.memorySaver : DEFAULT_MEMORY_SAVER,
  betaUpdates: json.betaUpdates ?? false,
  searchEngine: keptSearchEngine(json.searchEngine ?? DEFAULT_SEARCH_ENGINE) ?? DEFAULT_SEARCH_ENGINE,
  windowButtonsShown: json.windowButtonsShown ?? true,
  appIcon: isAppIcon(json.appIcon) ? json.appIcon : DEFAULT_APP_ICON,
})

const defaultAddressBar: AddressBarPlace = process.platform === "darwin" ? "Sidebar" : "Unified"

export const savedLayout = recordFile("layout.json", {
  schema: LayoutJson,
  missing: layoutOf({ sidebarWidth: SIDEBAR_WIDTH, sidebarVisible: true, addressBar: defaultAddressBar }),
  read: layoutOf,
})
