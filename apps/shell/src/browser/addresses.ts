import { resolveInput, settingsPageOf } from "@ferrune/protocol"
import type { BrowserContext } from "./context.ts"
import type { TabOperations } from "./operations.ts"

export const makeAddresses = (browser: BrowserContext): Pick<TabOperations, "resolve" | "openedSettingsPage"> => {
  const resolve = (input: string) => resolveInput(input, browser.prefs.searchEngine)

  const openedSettingsPage = (input: string) => {
    const page = settingsPageOf(resolve(input))
    if (page !== null) browser.openOverlay({ _tag: "Settings", section: page.section })
    return page !== null
  }

  return { resolve, openedSettingsPage }
}
