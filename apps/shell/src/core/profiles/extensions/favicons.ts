/*
 * Finds an icon for an address among the owner's open tabs and history, then fetches its bytes. No
 * match, or an answer that isn't ok, gives undefined.
 */
import { Effect } from "effect"
import type { Cores } from "../../cores.ts"
import type { ProfileRecord } from "../../state/records.ts"
import { urlOf } from "../../tabs/browser-model.ts"

const originOf = (url: string) => URL.parse(url)?.origin

/** The icon of a page that the profile has open or has visited, or else one of its site. */
export const faviconsFor = (browser: Cores, owner: () => ProfileRecord) => {
  const iconOf = (url: string) => {
    const open = [...browser.tabs.all.values()].filter(({ profile }) => profile === owner())
    // Entries without an icon are dropped first, or an exact match without one would hide an icon
    // of the same site. Open tabs come before the history and so win.
    const known = [...open.map((tab) => ({ url: urlOf(tab), favicon: tab.favicon })), ...owner().history].filter(
      ({ favicon }) => favicon,
    )
    return known.find((page) => page.url === url) ?? known.find((page) => originOf(page.url) === originOf(url))
  }

  return async (url: string): Promise<Uint8Array | undefined> => {
    const icon = iconOf(url)
    if (!icon?.favicon) return undefined
    const answer = await Effect.runPromise(browser.pictures.fetchIcon(icon.favicon, owner(), icon.url))
    return answer.ok ? await answer.bytes() : undefined
  }
}
