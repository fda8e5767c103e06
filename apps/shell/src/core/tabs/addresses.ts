import type { MessageBox } from "@ferrune/engine"
import { resolveInput, settingsPageOf } from "@ferrune/protocol"
import { Effect } from "effect"
import { appSchemeOf } from "../../engine/asked-permissions.ts"
import type { Cores } from "../cores.ts"
import type { TabRecord } from "../state/records.ts"

const OPEN = 0
const MAX_SHOWN = 200

const outsideQuestion = (scheme: string, url: string): MessageBox => ({
  kind: "Question",
  message: `Open this ${scheme}: link in another app?`,
  detail: url.length > MAX_SHOWN ? `${url.slice(0, MAX_SHOWN)}…` : url,
  buttons: ["Open", "Cancel"],
  defaultButton: OPEN,
  cancelButton: 1,
})

/** How sites fail that only speak http, as devices at home do: refused, ended or without an answer, or no TLS. */
const NO_TLS = new Set([-7, -100, -101, -102, -107, -113, -118, -324])

export const makeAddresses = (browser: Cores) => {
  /** The address for what the user typed. */
  const resolve = (input: string): string => resolveInput(input, browser.window.prefs.searchEngine)

  /** The address for what the user typed, if nothing in that says whether it is an https one. */
  const unsaid = (input: string): string | undefined => {
    const url = resolve(input)
    return url === `https://${input.trim()}` ? URL.parse(url)?.href : undefined
  }

  /** Where else to look for an address that was typed and can't be loaded. */
  const elsewhere = (tab: TabRecord, url: string, code: number): string | undefined => {
    if (url !== tab.unsaid || !NO_TLS.has(code)) return undefined
    tab.unsaid = undefined
    return url.replace("https:", "http:")
  }

  const openedSettingsPage = (url: string) => {
    const page = settingsPageOf(url)
    if (page !== null) browser.overlays.open({ _tag: "Settings", section: page.section })
    return page !== null
  }

  /** No site is asking, so no site's permission is looked up or saved. */
  const offeredOutside = (url: string) => {
    const scheme = appSchemeOf(url)
    if (scheme === null) return false
    const answer = browser.window.ask(outsideQuestion(scheme, url))
    browser.runFork(Effect.map(answer, (button) => button === OPEN && browser.desktop.openOutside(url)))
    return true
  }

  /** Whether the input is no page: a section of the settings, which is open then, or a link for another application. */
  const openedElsewhere = (input: string): boolean => {
    const url = resolve(input)
    return openedSettingsPage(url) || offeredOutside(url)
  }

  return { resolve, unsaid, elsewhere, openedElsewhere }
}
