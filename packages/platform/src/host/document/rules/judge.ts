/*
 * Decides what becomes of one request, given the rules of all extensions. `judge` finds the
 * matching rules of each extension, picks the one that counts by priority and kind of action, and
 * weighs it against what the asking document has been allowed. It then merges the extensions'
 * results, where a block outweighs a redirect. Header rules are returned apart from the verdict,
 * for the caller to sort and pass to `changeHeaders`. Nothing is kept between calls, so the caller
 * has to hand the allowances on.
 */
import type { HeaderChange, RequestRule, RuledRequest, UrlTransform } from "./rule.ts"
import type { RuleIndex } from "./rule-index.ts"
import { keysOfRequest } from "./rule-keys.ts"
import { expressionOf } from "./rule-test.ts"

/** The rule sets of one extension, by name. */
export type RuleSets = ReadonlyMap<string, RuleIndex>

export interface FoundRule {
  readonly extension: string
  readonly set: string
  readonly rule: RequestRule
}

export interface Verdict {
  readonly by: FoundRule
  /** Nothing when the request is blocked. */
  readonly redirect?: string
}

/** Of equal priority, the one that comes first counts. */
const ORDER = ["allow", "allowAllRequests", "block", "upgradeScheme", "redirect", "modifyHeaders"]

/**
 * A rule without a priority counts as 1.
 */
const priorityOf = ({ priority = 1 }: RequestRule): number => priority

const isBefore = (a: RequestRule, b: RequestRule): boolean =>
  priorityOf(a) > priorityOf(b) ||
  (priorityOf(a) === priorityOf(b) && ORDER.indexOf(a.action.type) < ORDER.indexOf(b.action.type))

/**
 * Parts left undefined stay as they are, while an empty string clears a part such as the query.
 */
const transformed = (address: string, transform: UrlTransform): string => {
  const url = new URL(address)
  const { scheme, host, port, path, query, fragment, username, password, queryTransform } = transform
  if (scheme !== undefined) url.protocol = scheme
  if (host !== undefined) url.hostname = host
  if (port !== undefined) url.port = port
  if (path !== undefined) url.pathname = path
  if (query !== undefined) url.search = query
  if (fragment !== undefined) url.hash = fragment
  if (username !== undefined) url.username = username
  if (password !== undefined) url.password = password
  // Removal comes after `query` is set and before anything is added, so a `replaceOnly` key that
  // was just removed isn't put back.
  for (const name of queryTransform?.removeParams ?? []) url.searchParams.delete(name)
  for (const { key, value, replaceOnly } of queryTransform?.addOrReplaceParams ?? [])
    if (!replaceOnly || url.searchParams.has(key)) url.searchParams.set(key, value)
  return url.href
}

const destinationOf = (rule: RequestRule, { url }: RuledRequest): string | undefined => {
  const { type, redirect = {} } = rule.action
  // "http:" becomes "https:" and "ws:" becomes "wss:". Any other address comes back unchanged,
  // which `judge` takes as no redirect.
  if (type === "upgradeScheme") return url.replace(/^(http|ws):/, "$1s:")
  if (redirect.url !== undefined) return redirect.url
  if (redirect.transform) return transformed(url, redirect.transform)
  const found = redirect.regexSubstitution === undefined ? null : expressionOf(rule)?.exec(url)
  if (!found) return undefined
  // One digit is read at a time, so \10 means group 1 followed by a zero. \0 is the whole match, a
  // group that took no part gives nothing, and a doubled backslash gives a single one.
  const text = redirect.regexSubstitution?.replace(/\\(\d|\\)/g, (_, sign: string) =>
    sign === "\\" ? "\\" : (found[Number(sign)] ?? ""),
  )
  return text === undefined ? undefined : url.slice(0, found.index) + text + url.slice(found.index + found[0].length)
}

export interface Judgement {
  readonly verdict?: Verdict | undefined
  readonly headers: ReadonlyArray<FoundRule>
  /** The rules that let everything pass that this document will ask for, with their priority. */
  readonly allowed: ReadonlyMap<string, number>
}

/**
 * What the rules of all extensions make of a request. One that an extension lets pass may still be blocked by another.
 * `allowed` holds what the documents above have been granted.
 */
export const judge = (
  request: RuledRequest,
  extensions: ReadonlyMap<string, RuleSets>,
  allowed: ReadonlyMap<string, number>,
): Judgement => {
  const keys = keysOfRequest(request)
  // A copy, so that the asking document's own allowances stay untouched; what is granted here is
  // for the document being requested.
  const granted = new Map(allowed)
  const headers: Array<FoundRule> = []
  let verdict: Verdict | undefined
  for (const [extension, sets] of extensions) {
    const found: Array<FoundRule> = []
    for (const [set, index] of sets)
      for (const rule of index.matching(request, keys)) found.push({ extension, set, rule })
    const general = allowed.get(extension) ?? Number.NEGATIVE_INFINITY
    const deciding = found.filter(({ rule }) => rule.action.type !== "modifyHeaders")
    // On a full tie the rule found earlier stays, so the order of the sets and of their matches
    // matters.
    const first = deciding.reduce<FoundRule | undefined>(
      (best, one) => (best && !isBefore(one.rule, best.rule) ? best : one),
      undefined,
    )
    const priority = first ? priorityOf(first.rule) : Number.NEGATIVE_INFINITY
    // A new allowance can raise the inherited one but never lower it.
    if (first?.rule.action.type === "allowAllRequests") granted.set(extension, Math.max(priority, general))
    // A tie goes to the document's allowance: one of 5 lets a request pass despite a block of
    // priority 5, but not of 6.
    const isAllowed = general >= priority || first === undefined || /^allow/.test(first.rule.action.type)
    // When the request is let pass, header rules need a higher priority than what allowed it:
    // after an allow of 3, a header rule of 3 is dropped and one of 4 stays. Otherwise none is
    // held back.
    const floor = isAllowed ? Math.max(general, priority) : Number.NEGATIVE_INFINITY
    headers.push(...found.filter(({ rule }) => rule.action.type === "modifyHeaders" && priorityOf(rule) > floor))
    // A block is final, though the header rules of later extensions are still collected above.
    if (isAllowed || first === undefined || (verdict && verdict.redirect === undefined)) continue
    // This replaces a redirect that an earlier extension asked for, whereas between two redirects
    // the earlier one stays.
    if (first.rule.action.type === "block") verdict = { by: first }
    else {
      const redirect = destinationOf(first.rule, request)
      // A request that is already where the rule would send it goes on, instead of being
      // redirected to itself.
      if (redirect !== undefined && redirect !== request.url) verdict ??= { by: first, redirect }
    }
  }
  return { verdict, headers, allowed: granted }
}

/** The first rule that names a header decides on it, but any may append. */
export const changeHeaders = (headers: Headers, changes: ReadonlyArray<HeaderChange>): boolean => {
  const decided = new Set<string>()
  for (const { header, operation, value = "" } of changes) {
    const name = header.toLowerCase()
    // Names are compared in lower case. An append gets through even after another rule has removed
    // the header, and doesn't itself decide anything.
    if (decided.has(name) && operation !== "append") continue
    if (operation !== "append") decided.add(name)
    if (operation === "remove") headers.delete(name)
    else if (operation === "set") headers.set(name, value)
    else headers.append(name, value)
  }
  return changes.length > 0
}
