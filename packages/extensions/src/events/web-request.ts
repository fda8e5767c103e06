/*
 * Passes news of requests to the extensions that listen, and lets them answer when a server asks
 * for a sign-in. Each context says through `webRequest.listen` what it wants to hear; `refresh`
 * joins all that into one list for the partition, and `requests` sends back what was seen in
 * batches. These are sorted by page and wait where a frame's number is still unknown. Then `tell`
 * describes each request once and gives every extension the part that it may see.
 */
import type { NativePage, RequestListener, RequestNews, RequestWatch, SignInAnswer } from "@ferrune/platform"
import type { ApiFunctions } from "../api/api.ts"
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import type { WholePartition } from "../gate/whole-partition.ts"
import type { RequestFilter } from "../shared/request-filter.ts"
import { FrameNumbers } from "./frame-numbers.ts"

/**
 * One listener of one context, in the words of the extension.
 */
interface Listening {
  /** Such as "onBeforeRequest". */
  readonly event: string
  readonly filter: RequestFilter
  readonly extra: ReadonlyArray<string>
}

/** As the windows' documents hear of them. */
const EVENTS: Readonly<Record<string, string>> = {
  onBeforeRequest: "beforerequest",
  onBeforeSendHeaders: "beforesendheaders",
  onSendHeaders: "sendheaders",
  onHeadersReceived: "headersreceived",
  onAuthRequired: "authrequired",
  onBeforeRedirect: "beforeredirect",
  onResponseStarted: "responsestarted",
  onCompleted: "completed",
  onErrorOccurred: "erroroccurred",
}
/**
 * The way back, from the event in the news to the name that extensions listen for.
 */
const NAMES = new Map(Object.entries(EVENTS).map(([name, event]) => [event, name]))

/**
 * No addresses in the filter means all of them. Headers and bodies are asked for only if a
 * listener named them.
 */
const listenerOf = (extension: LoadedExtension, { event, filter, extra }: Listening): RequestListener => ({
  extension: extension.nativeId,
  event: EVENTS[event] ?? "",
  urls: filter.urls.length === 0 ? ["<all_urls>"] : filter.urls,
  ...(filter.types ? { types: filter.types } : {}),
  ...(filter.tabId === undefined ? {} : { page: filter.tabId }),
  withHeaders: extra.some((one) => one === "requestHeaders" || one === "responseHeaders"),
  withBody: extra.includes("requestBody"),
})

/** Chromium tells them in small letters alone. */
const headerName = (name: string): string =>
  name.startsWith("sec-ch-") ? name : name.replace(/(^|-)[a-z]/g, (start) => start.toUpperCase())

/**
 * `content-type` becomes `Content-Type`, while `sec-ch-ua` stays as it is.
 */
const headerList = (headers: ReadonlyArray<readonly [string, string]>) =>
  headers.map(([name, value]) => ({ name: headerName(name), value }))

const detailsOf = (news: RequestNews, frames: FrameNumbers): object => {
  // What is picked out here doesn't pass on as it is: `asker` is told only by its origin, and
  // `doubts` not at all.
  const { page, extensions: _, event: __, asker, doubts: ___, requestHeaders, responseHeaders, auth, ...plain } = news
  // The order matters: `frames.of` must follow `plain` to replace Chromium's `frameId` with ours.
  return {
    ...plain,
    ...frames.of(page, news.frameId),
    ...auth,
    tabId: page.tabId,
    frameType: news.frameId === 0 ? "outermost_frame" : "sub_frame",
    ...(asker ? { initiator: URL.parse(asker)?.origin } : {}),
    ...(requestHeaders ? { requestHeaders: headerList(requestHeaders) } : {}),
    ...(responseHeaders ? { responseHeaders: headerList(responseHeaders) } : {}),
  }
}

/** `webRequest`, as far as it only looks on. */
export const makeWebRequests = (
  { session, worlds, all }: Pick<WholePartition, "session" | "worlds" | "all">,
  requests: RequestWatch,
) => {
  const frames = new FrameNumbers(worlds)
  /** By the address of the context that listens: a worker that starts anew says it again. */
  const heard = new WeakMap<LoadedExtension, Map<string, ReadonlyArray<Listening>>>()

  const refresh = () => {
    const listeners = all().flatMap((extension) =>
      [...(heard.get(extension)?.values() ?? [])].flat().map((one) => listenerOf(extension, one)),
    )
    requests.set(session.partition, listeners)
  }

  // For a page itself its address is enough. For anything else the extension must also reach who
  // asked for it and every address in doubt, where an empty one is no hindrance.
  const maySee = (extension: LoadedExtension, { url, type, asker, doubts }: RequestNews): boolean =>
    extension.has("webRequest") &&
    extension.reaches(url) &&
    (type === "main_frame" || [asker, ...doubts].every((one) => one === "" || extension.reaches(one)))

  const tell = (seen: ReadonlyArray<RequestNews>) => {
    const described = seen.map((news) => ({ news, details: detailsOf(news, frames) }))
    for (const extension of all()) {
      const events = described
        .filter(({ news }) => news.extensions.includes(extension.nativeId) && maySee(extension, news))
        .map(({ news, details }) => ({ name: `webRequest.${NAMES.get(news.event)}`, args: [details] }))
      // All of a batch goes to the extension in one call, in the order in which it was seen.
      if (events.length > 0) extension.tellAll(events)
    }
  }

  /** What is known of a page's requests comes after what is still looked into. */
  const looking = new WeakMap<NativePage, Promise<void>>()
  const look = async (page: NativePage, seen: ReadonlyArray<RequestNews>) => {
    // Each frame is looked for once, however many requests it made. If it isn't found, its
    // requests are told all the same, with -1 as the frame's number.
    for (const number of new Set(seen.map(({ frameId }) => frameId)))
      if (!frames.knows(page, number)) await frames.find(page, number)
    tell(seen)
  }

  const close = requests.on("seen", (seen) => {
    const own = seen.filter(({ page }) => page.partition === session.partition)
    for (const [page, news] of Map.groupBy(own, ({ page }) => page)) {
      const before = looking.get(page)
      if (before === undefined && news.every(({ frameId }) => frames.knows(page, frameId))) {
        tell(news)
        continue
      }
      const next = Promise.resolve(before).then(() => look(page, news))
      looking.set(page, next)
      // Only the last look in the row clears the entry. If an earlier one did, later news could
      // overtake what still waits.
      void next.finally(() => looking.get(page) === next && looking.delete(page))
    }
  })

  // Asks the extensions one after another, and the first that gives credentials or cancels
  // decides. A cancel is an answer without credentials, which differs from `undefined`, where
  // nobody answered.
  session.signInBefore = async ({ page, url, ...challenge }): Promise<SignInAnswer | undefined> => {
    const { host, port, ...asked } = challenge
    const details = { ...asked, url, tabId: page.tabId, challenger: { host, port }, timeStamp: Date.now() }
    const isDocument = challenge.type.endsWith("_frame")
    for (const extension of all()) {
      // For what isn't a document, the extension must reach the page around it too.
      const isOpen = extension.reaches(url) && (isDocument || extension.reaches(page.here))
      const mayAnswer = extension.has("webRequestAuthProvider") && isOpen
      const isAsked = mayAnswer && (await extension.hears("webRequest.onAuthRequired"))
      const answer = isAsked ? await extension.send({ _tag: "SignIn", details }) : undefined
      const { cancel, authCredentials } = (answer?.value ?? {}) as {
        cancel?: boolean
        authCredentials?: { username: string; password: string }
      }
      if (authCredentials || cancel) return { credentials: authCredentials }
    }
    return undefined
  }

  const api: ApiFunctions = {
    "webRequest.listen": ({ extension, url = "" }, listenings: ReadonlyArray<Listening>) => {
      // Replaces what the same context said before, so an empty list ends its listening and leaves
      // that of other contexts alone.
      heard.set(extension, (heard.get(extension) ?? new Map()).set(url, listenings))
      refresh()
    },
    "webRequest.handlerBehaviorChanged": () => {},
  }
  return { api, refresh, close }
}
