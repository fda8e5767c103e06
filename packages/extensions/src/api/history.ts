/*
 * Lets extensions search, add to and delete from the profile's history, and tells them of visits
 * and removals. The calls work directly on the list that `history` gives, and `itemOf` shapes its
 * pages both for answers and for events. `refresh` compares that list with the one it saw last, so
 * it has to be called after changes for the events to go out.
 */
import type { VisitedPage } from "@ferrune/engine"
import type { PartitionContext } from "../gate/partition-context.ts"
import type { ApiFunctions } from "./api.ts"

interface Search {
  readonly text?: string
  readonly startTime?: number
  readonly endTime?: number
  readonly maxResults?: number
}

const DAY_MS = 24 * 60 * 60 * 1000
const MAX_RESULTS = 100
const MAX_TOP_SITES = 20

/**
 * The address serves as the id, since it occurs once. A page without a count was visited at least
 * once.
 */
const itemOf = ({ url, title, lastVisit, visits = 1 }: VisitedPage) => ({
  id: url,
  url,
  title,
  lastVisitTime: lastVisit,
  visitCount: visits,
  typedCount: 0,
})

/**
 * Expects the words in lower case, as `search` makes them. Without words every page fits.
 */
const holds = ({ url, title }: VisitedPage, words: ReadonlyArray<string>): boolean => {
  const text = `${url}\n${title}`.toLowerCase()
  return words.every((word) => text.includes(word))
}

/** The history of the profile, which has each address once, with its last visit. */
export const makeHistory = ({ profile, all }: PartitionContext) => {
  const { history } = profile

  const search = ({ text = "", startTime, endTime = Number.POSITIVE_INFINITY, maxResults = MAX_RESULTS }: Search) => {
    // Without a start time only the last 24 hours are searched, so an extension that wants
    // everything has to pass 0.
    const since = startTime ?? Date.now() - DAY_MS
    const words = text.toLowerCase().split(/\s+/).filter(Boolean)
    // The list's own order decides which pages remain after the cut. A `maxResults` of 0 cuts
    // nothing.
    return history
      .list()
      .filter((page) => page.lastVisit >= since && page.lastVisit <= endTime && holds(page, words))
      .slice(0, maxResults || undefined)
      .map(itemOf)
  }

  const api: ApiFunctions = {
    "history.search": (_, query: Search) => search(query),
    "history.getVisits": (_, { url }: { url: string }) => {
      const page = history.list().find((one) => one.url === url)
      if (page === undefined) return []
      const { lastVisit } = page
      // Only the last visit is known, so there is one entry however high the count is, and its
      // time doubles as its id.
      return [
        {
          id: url,
          visitId: `${lastVisit}`,
          visitTime: lastVisit,
          referringVisitId: "0",
          transition: "link",
          isLocal: true,
        },
      ]
    },
    "history.addUrl": (_, { url, title = "" }: { url: string; title?: string }) => {
      if (!URL.canParse(url)) throw new Error("Url is invalid.")
      history.visit(url, title)
    },
    "history.deleteUrl": (_, { url }: { url: string }) => history.forget((page) => page.url === url),
    "history.deleteRange": (_, { startTime, endTime }: { startTime: number; endTime: number }) =>
      history.forget(({ lastVisit }) => lastVisit >= startTime && lastVisit <= endTime),
    "history.deleteAll": () => history.forget(() => true),
    "topSites.get": () =>
      history
        .list()
        .toSorted((a, b) => (b.visits ?? 1) - (a.visits ?? 1))
        .slice(0, MAX_TOP_SITES)
        .map(({ url, title }) => ({ url, title })),
  }

  let told: ReadonlyArray<VisitedPage> | undefined

  const refresh = () => {
    const now = history.list()
    const before = told ?? now
    // Recorded even when nobody listens, so an extension that comes later is not told of older
    // visits. An unchanged history is recognised by `list` giving the same array again.
    told = now
    const listeners = all().filter((extension) => extension.has("history"))
    if (now === before || listeners.length === 0) return
    // Starts with the pages of before; those still there are taken out below, and the rest are
    // gone. From a at 1 and b at 2 to a at 3, a is told as visited and b as removed.
    const known = new Map(before.map((page) => [page.url, page.lastVisit]))
    for (const page of now)
      if (known.get(page.url) !== page.lastVisit)
        for (const extension of listeners) extension.tell("history.onVisited", itemOf(page))
    for (const { url } of now) known.delete(url)
    if (known.size === 0) return
    // An empty list is told as the removal of everything, without naming addresses.
    const gone = now.length === 0 ? { allHistory: true } : { allHistory: false, urls: [...known.keys()] }
    for (const extension of listeners) extension.tell("history.onVisitRemoved", gone)
  }

  return { api, refresh }
}
