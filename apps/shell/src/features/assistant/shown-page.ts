/*
 * Finds the web page that a request is about and hands it to an operation, along with a check for
 * later use. If there is no such page, the request is refused and the operation doesn't run.
 * Operations that wait should call `isCurrent` afterwards, before they use or send what they have.
 */
import type { Page } from "@ferrune/engine"
import type { AgencyRequest } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Cores } from "../../core/cores.ts"
import type { TabRecord } from "../../core/state/records.ts"
import { live } from "../../core/tabs/browser-model.ts"
import { type Operation, type Outcome, refused } from "./outcome.ts"

export const isWebAddress = (url: string): boolean => /^https?:\/\//i.test(url)

/** The web page that an operation is about. */
export interface ShownPage {
  readonly tab: TabRecord
  readonly page: Page
  /** Whether everything is still as it was when the request came. */
  readonly isCurrent: () => boolean
}

export type PageOperation = (request: AgencyRequest, shown: ShownPage) => Effect.Effect<Outcome>

type Around = Pick<Cores, "profiles" | "tabs" | "window">

const shownPageOf = (browser: Around, workspace: () => string, request: AgencyRequest): ShownPage | undefined => {
  const tab = browser.tabs.active()
  const page = tab && live(tab)
  // The request names the tab it came from, which differs from the active one if the user has
  // switched since.
  if (tab?.id !== request.tab || !page || browser.tabs.fullScreenTab !== null || browser.window.peek !== null)
    return undefined
  const url = page.url()
  const profile = browser.profiles.shown
  // Reads everything anew at each call, against the page, address and profile captured here. The
  // workspace is compared with the request's scope, which isn't checked before this.
  const isCurrent = () =>
    !browser.window.tearingDown() &&
    browser.profiles.shown === profile &&
    browser.tabs.active() === tab &&
    workspace() === request.scope &&
    live(tab) === page &&
    page.url() === url
  return isWebAddress(url) ? { tab, page, isCurrent } : undefined
}

/** Makes operations of those that need the shown page. */
export const onShownPage =
  (browser: Around, workspace: () => string) =>
  (operation: PageOperation): Operation =>
  (request) =>
    Effect.suspend(() => {
      const shown = shownPageOf(browser, workspace, request)
      return shown ? operation(request, shown) : Effect.succeed(refused("Ouvrez une page web dans un onglet actif."))
    })
