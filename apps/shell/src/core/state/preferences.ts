import { join } from "node:path"
import { changedLayout, type LayoutPrefs } from "@ferrune/protocol"
import type { Cores } from "../cores.ts"
import { savedLayout } from "../storage/saved-layout.ts"

export const makePreferences = (browser: Cores) => {
  const saveLayout = () =>
    browser.write(join(browser.userData, savedLayout.name), savedLayout.write(browser.window.prefs))
  return {
    saveLayout,
    /** Answers whether it was a change. */
    changeLayout: (patch: Partial<LayoutPrefs>): boolean => {
      const next = changedLayout(browser.window.prefs, patch)
      if (next === undefined) return false
      browser.window.prefs = next
      browser.window.publish()
      saveLayout()
      return true
    },
  }
}
