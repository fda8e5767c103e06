/*
 * Selects a tab or a profile by its position; a position with nothing in it changes nothing.
 */
import type { BrowserContext } from "../context.ts"
import type { CommandOperations } from "../operations.ts"

/** Tabs and profiles as the number keys choose them. */
export const makeNumbered = (browser: BrowserContext): Pick<CommandOperations, "selectTabAt" | "selectProfileAt"> => ({
  selectTabAt: (index) => {
    // A negative index counts from the end: -1 is the last tab.
    const tab = browser.profile.order.at(index)
    if (tab !== undefined) browser.select(tab.id)
  },
  selectProfileAt: (index) => {
    const profile = browser.profiles[index]
    if (profile !== undefined) browser.selectProfile(profile)
  },
})
