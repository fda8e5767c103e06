/*
 * Lists the profile's closed tabs for extensions and reopens them by session id. Ids and times
 * live in a WeakMap keyed by the closed page, so the api and `refresh` share one note for the same
 * page object. `refresh` has to run when the list may have changed: it notes new pages and tells
 * the extensions that have the sessions permission.
 */
import type { ClosedPage } from "@ferrune/engine"
import type { PartitionContext } from "../gate/partition-context.ts"
import type { ApiFunctions, Caller } from "./api.ts"

const MAX_RESULTS = 25

interface Remembered {
  readonly id: string
  readonly at: number
}

/** The tabs that the user closed. Each belongs to the browser's one window, which never closes before the browser. */
export const makeSessions = ({ profile, all }: PartitionContext) => {
  const { closedTabs } = profile
  const remembered = new WeakMap<ClosedPage, Remembered>()
  let lastId = 0
  let told: ReadonlyArray<ClosedPage> | undefined

  const noteOf = (tab: ClosedPage): Remembered => {
    // The time is that of the first look at the page, not of the closing itself, so it is only as
    // exact as `refresh` is prompt.
    const note = remembered.get(tab) ?? { id: String(++lastId), at: Date.now() }
    remembered.set(tab, note)
    return note
  }

  const describe = ({ tabs }: Caller, tab: ClosedPage, index: number) => {
    const { id, at } = noteOf(tab)
    return { lastModified: Math.floor(at / 1000), tab: { sessionId: id, index, ...tabs.tellClosed(tab) } }
  }

  const api: ApiFunctions = {
    "sessions.getRecentlyClosed": (caller, filter?: { maxResults?: number }) =>
      closedTabs
        .list()
        .toReversed()
        .slice(0, filter?.maxResults ?? MAX_RESULTS)
        .map((tab, index) => describe(caller, tab, index)),
    "sessions.restore": (caller, id?: string) => {
      const list = closedTabs.list()
      // Without an id the last of the list is restored, the same tab that getRecentlyClosed puts
      // first.
      const tab = typeof id === "string" ? list.find((one) => noteOf(one).id === id) : list.at(-1)
      if (tab === undefined)
        throw new Error(
          typeof id === "string" ? `Invalid session id: "${id}".` : "There are no recently closed sessions.",
        )
      const opened = caller.tabs.reopen(tab)
      return {
        lastModified: Math.floor(Date.now() / 1000),
        ...(opened ? { tab: opened.tell() } : {}),
      }
    },
    // Other devices share what is pinned, not what is open.
    "sessions.getDevices": () => [],
  }

  const refresh = () => {
    const now = closedTabs.list()
    // Compares the arrays themselves, not their contents. The first run only takes notes, so tabs
    // closed before it are no news.
    if (now === told) return
    const isNews = told !== undefined
    told = now
    now.forEach(noteOf)
    if (!isNews) return
    for (const extension of all()) if (extension.has("sessions")) extension.tell("sessions.onChanged")
  }

  return { api, refresh }
}
