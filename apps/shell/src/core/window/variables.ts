import type { LayoutPrefs, RazaziVavId } from "@ferrune/protocol"
import type { LittleWindow, PeekRecord } from "../state/records.ts"
import { tabLeftOf } from "./sidebar-motion.ts"

/** What is known of the windows at any moment. */
export const windowVariables = (prefs: LayoutPrefs) => ({
  prefs,
  /** The left edge of the pages. */
  tabLeft: tabLeftOf(prefs),
  isShown: false,
  closing: false,
  isDefaultBrowser: false,
  peek: null as PeekRecord | null,
  littleWindows: new Map<RazaziVavId, LittleWindow>(),
  /** Called after each push of the state. */
  changeListeners: new Set<() => void>(),
})
