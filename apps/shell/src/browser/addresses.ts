/*
 * Turns typed input into an address, and picks out addresses that have no place in a tab: settings
 * pages open as an overlay, and mail addresses go to the desktop.
 */
import { resolveInput, settingsPageOf } from "@ferrune/protocol"
import type { BrowserContext } from "./context.ts"
import type { TabOperations } from "./operations.ts"

export const makeAddresses = (browser: BrowserContext): Pick<TabOperations, "resolve" | "openedElsewhere"> => {
  const resolve = (input: string) => resolveInput(input, browser.prefs.searchEngine)

  const openedSettingsPage = (input: string) => {
    const page = settingsPageOf(resolve(input))
    if (page !== null) browser.openOverlay({ _tag: "Settings", section: page.section })
    return page !== null
  }

  const openedMail = (input: string) => {
    const url = resolve(input)
    const isMail = /^mailto:/i.test(url)
    if (isMail) browser.desktop.writeMail(url)
    return isMail
  }

  // The question has an effect: true means that the input has already been opened. `||` stops at
  // the first taker, so nothing opens twice.
  return { resolve, openedElsewhere: (input) => openedSettingsPage(input) || openedMail(input) }
}
