/*
 * Holds the requests of watched page frames against the rules of their partition, and blocks,
 * redirects or rewrites them. A request is judged before it is sent and again when its answer's
 * headers arrive; header rules found the first time wait under the request's id until its own
 * headers can be changed. The header steps are attached only once a partition has rules that need
 * them. Applied rules gather in one list for the whole module and are emitted in batches. The
 * registered functions start a page's watch, or judge single requests that come without a frame's
 * event.
 */
import { EXTENSION_FILES } from "../../shared/extension-files.ts"
import type { AppliedRule, OwnJudgement, OwnRequest } from "../../shared/rules/applied-rule.ts"
import { changeHeaders, type FoundRule, judge, type Verdict } from "../../shared/rules/judge.ts"
import type { RuledRequest } from "../../shared/rules/rule.ts"
import { interceptorOf, releasedWith, whenAttached } from "../pages/pages.ts"
import { frameOf } from "../pages/shown-frames.ts"
import { emit, register } from "../registry.ts"
import { needsHeaders, rulesFor, whenHeadersNeeded } from "./active-rules.ts"
import { type Asker, askersIn, isDocument } from "./askers.ts"
import { openDocument } from "./policies.ts"
import { type RequestEvent, typeOf } from "./request-event.ts"

interface Watched {
  readonly frame: string
  page: number
  readonly partition: string
  /** What it shows or is about to: its request may have gone before this watch began. */
  readonly url: string
}

/**
 * Stands in until "rules.watch" brings the frame's own number, and for an extension's own request
 * that names no page.
 */
const NO_PAGE = -1

const TELL_AFTER_MS = 200
const MOST_TOLD = 500
/** Requests that wait for their headers. Some never come so far. */
const MOST_WAITING = 500

/**
 * The entry is the same object that the frame's PageRequests holds, so a new page number set here
 * counts from its next request on.
 */
const watched = new Map<string, Watched>()
let applied: Array<AppliedRule> = []
let telling: ReturnType<typeof setTimeout> | undefined

/**
 * Also called before its time is up, so it clears the timer first. The list is replaced and not
 * emptied, which leaves the emitted one as it was.
 */
const tell = (): void => {
  clearTimeout(telling)
  if (applied.length > 0) emit("rules.applied", applied)
  applied = []
}

const note = (
  frame: string,
  { extension, set, rule }: FoundRule,
  { url, method, type, asker = "" }: RuledRequest,
  requestId: string,
  bringsDocument: boolean,
): void => {
  // Only the first entry of a batch starts the timer; later ones don't put it off.
  if (applied.length === 0) telling = setTimeout(tell, TELL_AFTER_MS)
  // Once 500 entries are gathered, further ones are dropped until the batch has gone.
  if (applied.length >= MOST_TOLD) return
  const isAction = !rule.action.type.startsWith("allow")
  const blocks = rule.action.type === "block"
  const of = { url, method, type, asker, requestId }
  applied.push({ frame, extension, set, rule: rule.id, isAction, blocks, bringsDocument, request: of })
  // What comes after the document is there would count for the wrong one.
  if (bringsDocument) tell()
}

/**
 * An address that doesn't parse gives an empty host, since URL.parse returns null where the
 * constructor would throw.
 */
const hostOf = (url: string): string => URL.parse(url)?.hostname ?? ""

const OWN_FILE = /^chrome-extension:\/\/[a-p]{32}\//

/** One page's requests, held against the rules of its partition. */
class PageRequests {
  readonly #page: Watched
  readonly #askers: ReturnType<typeof askersIn>
  readonly #waiting = new Map<string, ReadonlyArray<FoundRule>>()

  constructor(page: Watched) {
    this.#page = page
    this.#askers = askersIn(page.frame, page.url)
  }

  /**
   * Runs before the request is sent, so the rules are judged without an answer. Header rules are
   * kept for changeRequest only if no verdict ends or redirects the request here.
   */
  decide(event: RequestEvent): void {
    const asker = this.#askers.of(event)
    const request = this.#describe(event, asker)
    if (request.host.endsWith(".invalid")) return
    const judgement = judge(request, rulesFor(this.#page.partition), asker.allowed)
    const { verdict, allowed, headers, passed } = judgement
    if (isDocument(request.type)) this.#askers.expect(event, allowed)
    // A redirected request comes again under the same id, and what was found for its earlier
    // address must not change its headers now. Deleting first also puts a renewed entry at the end
    // of the map.
    this.#waiting.delete(event.request.id)
    if (headers.length > 0 && verdict === undefined) this.#waiting.set(event.request.id, headers)
    // A map keeps the order of insertion, so its first key has waited longest. As a call adds one
    // entry at most, removing one is enough to stay at 500.
    if (this.#waiting.size > MOST_WAITING) this.#waiting.delete(this.#waiting.keys().next().value ?? "")
    for (const rule of passed) this.#note(rule, request, event)
    if (verdict) this.#follow(verdict, request, event)
  }

  /**
   * Uses what decide found and doesn't judge again. The entry stays until changeAnswer removes it,
   * and the rules aren't noted here.
   */
  changeRequest(event: RequestEvent): void {
    const found = this.#waiting.get(event.request.id) ?? []
    const changes = found.flatMap(({ rule }) => rule.action.requestHeaders ?? [])
    if (changes.length === 0) return
    const headers = new Headers(event.request.headers)
    if (changeHeaders(headers, changes)) event.setRequestHeaders(headers)
  }

  /**
   * Judges anew with the answer's headers at hand, so a rule that looks at them can still block or
   * redirect. In that case no header is changed.
   */
  changeAnswer(event: RequestEvent): void {
    const asker = this.#askers.of(event)
    const answer = new Headers(event.response?.headers)
    const request = { ...this.#describe(event, asker), answer }
    if (request.host.endsWith(".invalid")) return
    const { verdict, headers } = judge(request, rulesFor(this.#page.partition), asker.allowed)
    this.#waiting.delete(event.request.id)
    if (verdict) {
      this.#follow(verdict, request, event)
      return
    }
    for (const rule of headers) this.#note(rule, request, event)
    const changes = headers.flatMap(({ rule }) => rule.action.responseHeaders ?? [])
    const isChanged = changes.length > 0 && changeHeaders(answer, changes, true)
    // Works on the same headers that the rules have just changed, so one call of
    // setResponseHeaders below carries both. It has to run even if no rule changed anything, hence
    // the two separate results.
    const isOpened = isDocument(request.type) && openDocument(this.#page.partition, request, answer)
    if (isChanged || isOpened) event.setResponseHeaders(answer)
  }

  #describe(event: RequestEvent, asker: Asker): RuledRequest {
    const { url, method } = event.request
    const host = hostOf(url)
    const type = typeOf(event.request)
    // A page's own request is its own top: on the way from a.example to b.example, the top is
    // already b.example, though the frame still shows the other.
    const top = type === "main_frame" ? host : this.#askers.top().host
    const { page } = this.#page
    const { host: initiator, url: from, doubts } = asker
    return { url, host, method: method.toLowerCase(), type, initiator, asker: from, doubts, top, page }
  }

  #note(rule: FoundRule, request: RuledRequest, event: RequestEvent, isBlocked = false): void {
    // Only a main frame's request that isn't blocked brings a new document, which makes note send
    // the batch at once.
    note(this.#page.frame, rule, request, event.request.id, request.type === "main_frame" && !isBlocked)
  }

  /** Frames load no address of an extension: its files have others there, and its pages are shown above them. */
  #follow({ by, redirect }: Verdict, request: RuledRequest, event: RequestEvent): void {
    this.#note(by, request, event, redirect === undefined)
    // An extension's page that would fill the main frame is announced by "rules.opened", and its
    // request is cancelled below.
    const isOwnPage = redirect !== undefined && OWN_FILE.test(redirect) && request.type === "main_frame"
    if (isOwnPage) emit("rules.opened", { frame: this.#page.frame, extension: by.extension, url: redirect })
    // The main process blocks a page's document, so that an error page comes of it.
    if (redirect === undefined && request.type === "main_frame" && !request.answer) return
    if (redirect === undefined || isOwnPage) event.preventDefault()
    else {
      const { alias = "" } = rulesFor(this.#page.partition).get(by.extension) ?? {}
      event.redirect(redirect.replace(OWN_FILE, `https://${alias}.${EXTENSION_FILES}/`))
    }
  }
}

/**
 * Frames whose partition needs no headers so far, each with the function that begins to listen for
 * them.
 */
const headerWatches = new Map<string, () => void>()

const watchHeaders = (frame: string, requests: PageRequests): void => {
  // Taken out first, so that a later word of the same partition doesn't attach the listeners
  // twice. Deleting while the loop below runs over the map is allowed.
  headerWatches.delete(frame)
  const interceptor = interceptorOf(frame, "all")
  releasedWith(frame, interceptor, "beforesendheaders", (event) => requests.changeRequest(event as RequestEvent))
  releasedWith(frame, interceptor, "headersreceived", (event) => requests.changeAnswer(event as RequestEvent))
}

whenHeadersNeeded((partition) => {
  for (const [frame, watch] of headerWatches) if (watched.get(frame)?.partition === partition) watch()
})

const watch = (page: Watched): void => {
  const { frame, partition } = page
  watched.set(frame, page)
  const forget = () => {
    watched.delete(frame)
    headerWatches.delete(frame)
  }
  frameOf(frame).addEventListener("removed", forget, { once: true })
  // The header listeners share this object with the one for "beforerequest", as they need the
  // rules that it left waiting.
  const requests = new PageRequests(page)
  releasedWith(frame, interceptorOf(frame), "beforerequest", (event) => requests.decide(event as RequestEvent))
  if (needsHeaders(partition)) watchHeaders(frame, requests)
  else headerWatches.set(frame, () => watchHeaders(frame, requests))
}

// Its own number comes later, and its first request doesn't wait for that.
whenAttached((frame, opener) => {
  // A frame opened by a watched one takes over its partition and address. "rules.watch" later
  // finds the entry and only sets the page number.
  const likewise = watched.get(opener)
  if (likewise) watch({ ...likewise, frame, page: NO_PAGE })
})

/** What becomes of a request that the main process holds. Without a redirect it is blocked. */
interface DocumentVerdict {
  readonly extension: string
  readonly redirect: string | undefined
}

interface AskedRequest {
  readonly partition: string
  readonly url: string
  readonly initiator: string
  readonly asker?: string
  readonly method: string
  readonly page: number
  /** Of a request for anything but a page. */
  readonly type?: string
  readonly top?: string
}

export const functions = register({
  "rules.judge": ({ partition, url, ...asked }: AskedRequest): DocumentVerdict | undefined => {
    const host = hostOf(url)
    // The order matters: type and top are defaults that the question may override, while url and
    // host come last and can't be. A question without a type is judged as a page whose top is its
    // own host.
    const request = { type: "main_frame", top: host, ...asked, url, host }
    const { verdict } = judge(request, rulesFor(partition), new Map())
    return verdict && { extension: verdict.by.extension, redirect: verdict.redirect }
  },
  /** Nothing when no rule counts. */
  "rules.judgeOwn": ({ partition, extension, url, method, page }: OwnRequest): OwnJudgement | undefined => {
    const own = rulesFor(partition).get(extension)
    if (own === undefined) return undefined
    const from = { initiator: extension, top: extension, type: "xmlhttprequest" }
    const request = { url, host: hostOf(url), method: method.toLowerCase(), page: page ?? NO_PAGE, ...from }
    // Only the asking extension's rules are in this map, so those of others don't touch its own
    // requests.
    const { verdict, headers } = judge(request, new Map([[extension, own]]), new Map())
    // A verdict with a redirect doesn't count as a block; without header rules beside it, the
    // result is undefined.
    const isBlocked = verdict !== undefined && verdict.redirect === undefined
    if (!isBlocked && headers.length === 0) return undefined
    return {
      isBlocked,
      request: headers.flatMap(({ rule }) => rule.action.requestHeaders ?? []),
      answer: headers.flatMap(({ rule }) => rule.action.responseHeaders ?? []),
    }
  },
  "rules.watch": (page: Watched) => {
    // A frame that is already watched keeps its listeners, address and partition; a second watch
    // would judge its requests twice.
    const known = watched.get(page.frame)
    if (known) known.page = page.page
    else watch(page)
  },
})
