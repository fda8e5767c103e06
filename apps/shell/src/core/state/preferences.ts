import { join } from "node:path"
import { changedLayout } from "@ferrune/protocol"
import { Effect } from "effect"
import type { BrowserContext } from "../context.ts"
import type { PublishingOperations } from "../operations.ts"
import { savedLayout } from "../storage/saved-layout.ts"

type Preferences = Pick<PublishingOperations, "changeLayout" | "saveLayout" | "write" | "flushWrites">

export const makePreferences = (browser: BrowserContext): Preferences => {
  const unsaved = new Map<string, string>()

  const write: Preferences["write"] = (path, text) => {
    unsaved.set(path, text)
    browser.runFork(
      Effect.map(browser.storage.save(path, text), (saved) => {
        if (saved && unsaved.get(path) === text) unsaved.delete(path)
      }),
    )
  }

  const saveLayout = () => write(join(browser.userData, savedLayout.name), savedLayout.write(browser.prefs))
  return {
    write,
    flushWrites: () => {
      for (const [path, text] of unsaved) if (browser.storage.saveNow(path, text)) unsaved.delete(path)
    },
    saveLayout,
    changeLayout: (patch) => {
      const next = changedLayout(browser.prefs, patch)
      if (next === undefined) return false
      browser.prefs = next
      browser.publish()
      saveLayout()
      return true
    },
  }
}
