/*
 * Keeps two records of the rules that were applied: a list of matches with their times, which
 * `since` searches, and a count of actions for each page, which `badge` shows. Actions on a
 * request for a document wait in `#coming`, because the page still shows the old one; `leave` then
 * makes them the start of the new count.
 */
import type { NativePage, RuleApplied } from "@ferrune/platform"
import type { LoadedExtension } from "../extension/loaded-extension.ts"

interface Matched {
  readonly rule: { readonly ruleId: number; readonly rulesetId: string }
  readonly tabId: number
  readonly timeStamp: number
}

const KEPT_MS = 5 * 60_000
const MOST_KEPT = 10_000

/** Which rules of an extension counted lately, and how many requests they changed in each page. */
export class MatchedRules {
  #all: Array<Matched> = []
  readonly #actions = new Map<number, number>()
  /** What changed the request for the document that a page is about to show. */
  readonly #coming = new Map<number, { readonly request: string; readonly count: number }>()

  add({ page, set, rule, isAction, bringsDocument, request }: RuleApplied): void {
    this.#all.push({ rule: { ruleId: rule, rulesetId: set }, tabId: page.tabId, timeStamp: Date.now() })
    // The 10,001st match cuts the list to the newest 5,000, so that it isn't copied again at each
    // match after that.
    if (this.#all.length > MOST_KEPT) this.#all = this.#all.slice(-MOST_KEPT / 2)
    if (isAction && bringsDocument) this.#expect(page.id, request.requestId)
    else if (isAction) this.count(page.id, 1)
  }

  #expect(page: number, request: string): void {
    const known = this.#coming.get(page)
    // A page awaits one document at a time: the same request adds to its count, while another id
    // replaces it and begins at 1.
    this.#coming.set(page, { request, count: known?.request === request ? known.count + 1 : 1 })
  }

  since(start: number, tab: number | undefined): ReadonlyArray<Matched> {
    // A `start` further back than five minutes is moved up to that, even if older matches are
    // still in the list.
    const oldest = Math.max(start, Date.now() - KEPT_MS)
    return this.#all.filter(({ tabId, timeStamp }) => timeStamp >= oldest && (tab === undefined || tabId === tab))
  }

  count(page: number, more: number): void {
    // A negative `more` takes away, but not below zero: 2 and -5 give 0, which `badge` shows as an
    // empty text.
    this.#actions.set(page, Math.max(0, (this.#actions.get(page) ?? 0) + more))
  }

  badge(page: number): string {
    return String(this.#actions.get(page) || "")
  }

  get pages(): ReadonlyArray<number> {
    return [...this.#actions.keys()]
  }

  /** It shows something new. Those that no longer have a tab are under -1. */
  leave({ id, tabId }: NativePage): void {
    const coming = this.#coming.get(id)
    this.#actions.delete(id)
    this.#coming.delete(id)
    // This comes after the deletion, so the awaited count starts from zero and isn't added to the
    // old document's.
    if (coming) this.count(id, coming.count)
    this.#all = this.#all.map((one) => (one.tabId === tabId ? { ...one, tabId: -1 } : one))
  }
}

/** What `onRuleMatchedDebug` tells. */
export const describeMatch = (extension: LoadedExtension, { page, set, rule, request }: RuleApplied): object => {
  const { url, method, type, asker, requestId } = request
  const isMain = type === "main_frame"
  return {
    request: {
      url,
      method: method.toUpperCase(),
      type,
      requestId,
      tabId: page.tabId,
      frameId: isMain ? 0 : -1,
      parentFrameId: -1,
      ...(asker ? { initiator: URL.parse(asker)?.origin } : {}),
    },
    rule: { ruleId: rule, rulesetId: set, extensionId: extension.nativeId },
  }
}
