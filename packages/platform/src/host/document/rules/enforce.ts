/*
 * Holds the request rules of each partition and applies them to what the watched frames ask for.
 * Rule text arrives in pieces and becomes a `RuleIndex` once `rules.use` comes. `watchFrame`
 * listens to a frame's requests, works out which document is asking, lets `judge` decide, and then
 * cancels or redirects the request. Headers are listened to only from the moment a partition has a
 * rule that changes them. Rules that blocked or redirected are collected and reported in batches.
 */
import { frameOf, interceptorOf, releasedWith } from "../pages.ts"
import { emit, register } from "../registry.ts"
import { changeHeaders, type FoundRule, judge, type RuleSets } from "./judge.ts"
import type { RuledRequest } from "./rule.ts"
import { type CompiledRules, RuleIndex } from "./rule-index.ts"

/** What a page's frame is told of its requests. The members aren't enumerable. */
type RequestEvent = Event & {
  readonly frameId: number
  readonly parentFrameId: number
  readonly documentId?: string
  readonly request: { readonly url: string; readonly type: string; readonly method: string; readonly headers?: Headers }
  readonly response?: { readonly headers?: Headers }
  readonly redirect: (url: string) => void
  readonly setRequestHeaders: (headers: Headers) => void
  readonly setResponseHeaders: (headers: Headers) => void
}

/**
 * The document behind a request: its host, and per extension the priority up to which its requests
 * have been let pass.
 */
interface Asker {
  readonly host: string
  readonly allowed: ReadonlyMap<string, number>
}

/** A frame goes on asking for its old document until the new one is there. */
interface AskingFrame {
  /**
   * `next` waits here from the request for a new document until something carries an unfamiliar
   * document id; `document` is the id that `present` belongs to.
   */
  present: Asker
  document: string | undefined
  next: Asker | undefined
}

interface Watched {
  readonly frame: string
  readonly page: number
  readonly partition: string
}

/** How a rule was applied, for counts and badges. */
export interface AppliedRule {
  readonly frame: string
  readonly extension: string
  readonly set: string
  readonly rule: number
  readonly isBlocked: boolean
}

const TELL_AFTER_MS = 200
/**
 * Once this many are waiting, further entries are dropped until the batch has gone out, so counts
 * may fall short on a very busy page.
 */
const MOST_TOLD = 500
const NOBODY: Asker = { host: "", allowed: new Map() }

/** By partition, extension and set. */
const partitions = new Map<string, Map<string, Map<string, RuleIndex>>>()
const watched = new Map<string, Watched>()
const withHeaders = new Set<string>()

let applied: Array<AppliedRule> = []

const note = (frame: string, { extension, set, rule }: FoundRule, isBlocked: boolean): void => {
  // Only the first entry of a batch starts the timer. Afterwards a fresh array takes over, so the
  // next entry finds it empty and starts the timer again.
  if (applied.length === 0)
    setTimeout(() => {
      emit("rules.applied", applied)
      applied = []
    }, TELL_AFTER_MS)
  if (applied.length < MOST_TOLD) applied.push({ frame, extension, set, rule: rule.id, isBlocked })
}

/**
 * Rules spell the kinds with underscores, so "main-frame" has to become "main_frame" before
 * anything is compared.
 */
const typeOf = (type: string): string => type.replaceAll("-", "_")

/**
 * An address that can't be parsed gives an empty host instead of an exception.
 */
const hostOf = (url: string): string => URL.parse(url)?.hostname ?? ""

const isDocument = (type: string): boolean => type === "main_frame" || type === "sub_frame"

/**
 * Each watched frame has its own set of these, keyed by the ids of the frames inside it, where 0
 * is the top one.
 */
const makeAskers = () => {
  const frames = new Map<number, AskingFrame>()
  const presentOf = (id: number, document?: string): Asker => {
    const frame = frames.get(id)
    // Suppose document "A" is present and a new one is expected. Requests that still carry "A" are
    // judged by the old allowances; the first that carries "B" makes the expected asker the
    // present one. A request without a document id never causes the change.
    if (frame?.next && document !== undefined && document !== frame.document) {
      frame.present = frame.next
      frame.next = undefined
      frame.document = document
    }
    return frame?.present ?? NOBODY
  }
  return {
    /** Who asks: for a document, the one around its frame. */
    of: ({ frameId, parentFrameId, documentId, request }: RequestEvent): Asker => {
      const type = typeOf(request.type)
      if (type === "main_frame") return NOBODY
      return type === "sub_frame" ? presentOf(parentFrameId) : presentOf(frameId, documentId)
    },
    top: (): Asker => presentOf(0),
    expect: ({ frameId }: RequestEvent, next: Asker): void => {
      const frame = frames.get(frameId)
      if (frame) frame.next = next
      else frames.set(frameId, { present: next, document: undefined, next })
    },
  }
}

const rulesFor = (partition: string): ReadonlyMap<string, RuleSets> => partitions.get(partition) ?? new Map()

const watchFrame = (one: Watched): void => {
  const { frame, page, partition } = one
  // Watching the same frame twice would judge and count each of its requests twice.
  if (watched.has(frame)) return
  watched.set(frame, one)
  const forget = () => {
    watched.delete(frame)
    headerWatches.delete(frame)
  }
  frameOf(frame).addEventListener("removed", forget, { once: true })
  const askers = makeAskers()
  const describe = (event: RequestEvent, asker: Asker): RuledRequest => {
    const { url, method } = event.request
    const host = hostOf(url)
    const type = typeOf(event.request.type)
    // While a page is being asked for, `askers.top()` still stands for the one before it, so the
    // page's own host is taken.
    const top = type === "main_frame" ? host : askers.top().host
    return { url, host, method: method.toLowerCase(), type, initiator: asker.host, top, page }
  }
  const decide = (event: RequestEvent) => {
    // Looked up for each request, so that rules that come or go later count without the frame
    // being watched anew.
    const rules = rulesFor(partition)
    const asker = askers.of(event)
    const request = describe(event, asker)
    if (request.host.endsWith(".invalid")) return
    const { verdict, allowed } = judge(request, rules, asker.allowed)
    // This has to come before the return below: a document that no rule stops is the very one
    // whose requests will need its allowances.
    if (isDocument(request.type)) askers.expect(event, { host: request.host, allowed })
    if (verdict === undefined) return
    note(frame, verdict.by, verdict.redirect === undefined)
    if (verdict.redirect === undefined) event.preventDefault()
    else event.redirect(verdict.redirect)
  }
  releasedWith(frame, interceptorOf(frame), "beforerequest", (event) => decide(event as RequestEvent))
  if (withHeaders.has(partition)) watchHeaders(frame, askers, describe, partition)
  else headerWatches.set(frame, () => watchHeaders(frame, askers, describe, partition))
}

/** Until a rule needs them, the headers of requests stay where they are. */
const headerWatches = new Map<string, () => void>()

const watchHeaders = (
  frame: string,
  askers: ReturnType<typeof makeAskers>,
  describe: (event: RequestEvent, asker: Asker) => RuledRequest,
  partition: string,
): void => {
  // Taken out first, so that a frame gets its header listeners only once.
  headerWatches.delete(frame)
  const requests = interceptorOf(frame, "all")
  // The request is judged again for each header event. Changes are sorted by falling priority
  // across all extensions, because `changeHeaders` lets the first one decide; the sort is stable,
  // so equals keep the order in which they were found.
  const changesFor = (event: RequestEvent, which: "requestHeaders" | "responseHeaders") => {
    const asker = askers.of(event)
    return judge(describe(event, asker), rulesFor(partition), asker.allowed)
      .headers.toSorted((a, b) => (b.rule.priority ?? 1) - (a.rule.priority ?? 1))
      .flatMap(({ rule }) => rule.action[which] ?? [])
  }
  releasedWith(frame, requests, "beforesendheaders", (plain) => {
    const event = plain as RequestEvent
    const headers = new Headers(event.request.headers)
    // Headers are handed back only if a rule had changes for them; otherwise the request keeps its
    // own.
    if (changeHeaders(headers, changesFor(event, "requestHeaders"))) event.setRequestHeaders(headers)
  })
  releasedWith(frame, requests, "headersreceived", (plain) => {
    const event = plain as RequestEvent
    const headers = new Headers(event.response?.headers)
    if (changeHeaders(headers, changesFor(event, "responseHeaders"))) event.setResponseHeaders(headers)
  })
}

/**
 * Catches up on the frames that are already watched. Frames that come later find the partition in
 * `withHeaders` and listen at once. A partition stays in there even when its header rules are
 * gone.
 */
const followHeaders = (partition: string): void => {
  if (withHeaders.has(partition)) return
  withHeaders.add(partition)
  for (const [frame, watch] of headerWatches) if (watched.get(frame)?.partition === partition) watch()
}

/** Numbers travel as base64 text. */
export interface SentRules extends Omit<CompiledRules, "text" | "places" | "table"> {
  readonly places: string
  readonly table: string
}

/**
 * Every four bytes make one number, in the byte order of the machine: 8 decoded bytes give 2
 * numbers. A byte count that isn't a multiple of four throws.
 */
const numbersIn = (text: string): Uint32Array =>
  new Uint32Array(Uint8Array.from(atob(text), (letter) => letter.charCodeAt(0)).buffer)

interface SetName {
  readonly partition: string
  readonly extension: string
  readonly set: string
}

/** Rules come in pieces, so that the window never stands still, and count once all are there. */
const coming = new Map<string, Array<string>>()
const keyOf = ({ partition, extension, set }: SetName): string => `${partition} ${extension} ${set}`

register({
  "rules.watch": watchFrame,
  "rules.add": ({ piece, ...name }: SetName & { piece: string }) => {
    // Pieces are joined in the order in which they arrive, so the sender has to keep to it.
    const pieces = coming.get(keyOf(name)) ?? []
    coming.set(keyOf(name), pieces)
    pieces.push(piece)
  },
  "rules.use": ({ rules, ...name }: SetName & { rules?: SentRules }) => {
    const { partition, extension, set } = name
    const text = (coming.get(keyOf(name)) ?? []).join("")
    // The pieces are let go whether or not rules come with the call, so a later version of the set
    // starts from nothing.
    coming.delete(keyOf(name))
    const index =
      rules && new RuleIndex({ ...rules, text, places: numbersIn(rules.places), table: numbersIn(rules.table) })
    const extensions = partitions.get(partition) ?? new Map<string, Map<string, RuleIndex>>()
    const sets = extensions.get(extension) ?? new Map<string, RuleIndex>()
    partitions.set(partition, extensions.set(extension, sets))
    // A call without `rules` takes the set away. The old index stays in use until this line, so no
    // request meets a half-replaced set.
    if (index === undefined) sets.delete(set)
    else sets.set(set, index)
    // `extensions` is already stored in `partitions`, so this also removes an extension without
    // sets from what `judge` goes through.
    if (sets.size === 0) extensions.delete(extension)
    if (index?.hasHeaders) followHeaders(partition)
  },
})
