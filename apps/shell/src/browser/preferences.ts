/*
 * Changes the layout preferences, publishes them and saves them, with `write` forking the save so
 * that callers don't wait for the disk.
 */
import { join } from "node:path"
import { changedLayout } from "@ferrune/protocol"
import { savedLayout } from "../storage/saved-layout.ts"
import type { BrowserContext } from "./context.ts"
import type { PublishingOperations } from "./operations.ts"

type Preferences = Pick<PublishingOperations, "changeLayout" | "saveLayout" | "write">

export const makePreferences = (browser: BrowserContext): Preferences => {
  const write: Preferences["write"] = (path, text) => void browser.runFork(browser.storage.save(path, text))
  const saveLayout = () => write(join(browser.userData, savedLayout.name), savedLayout.write(browser.prefs))
  return {
    write,
    saveLayout,
    changeLayout: (patch) => {
      const next = changedLayout(browser.prefs, patch)
      // An undefined result means that the patch changes nothing, so nothing is published or
      // written.
      if (next === undefined) return false
      // Has to come before `saveLayout`, which writes whatever `browser.prefs` holds.
      browser.prefs = next
      browser.publish()
      saveLayout()
      return true
    },
  }
}
