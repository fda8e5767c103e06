import type { Variables } from "../context.ts"
import { tabLeftOf } from "../window/sidebar-motion.ts"
import type { Settings } from "./settings.ts"

/** What the Browser knows before its profiles start. */
export const variablesOf = ({
  prefs,
  themes,
  profiles,
  raded,
  agentEnabled,
}: Settings): Omit<Variables, "profile"> => ({
  tabs: new Map(),
  tabOfContents: new Map(),
  profiles: [],
  lastPublic: profiles.active,
  prefs,
  themes,
  radedPreferences: new Map(raded),
  syncStatus: null,
  finding: null,
  tabLeft: tabLeftOf(prefs),
  previewWidths: new WeakMap(),
  editingCapture: null,
  fullScreenTab: null,
  fullScreenForPage: false,
  appLeft: false,
  agent: { enabled: agentEnabled, clients: 0, driving: [] },
  groups: [],
  peek: null,
  razaziVavs: new Map(),
  agentPopups: new Set(),
  admitDownload: null,
  changeListeners: new Set(),
  popupListeners: new Set(),
  stopListeners: new Set(),
  leftPlaces: new Map(),
  defaultBrowser: false,
  clearing: null,
  renamingFolder: null,
  renamingTab: null,
  windowClosing: false,
  windowShown: false,
})
