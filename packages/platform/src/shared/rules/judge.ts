import { isStore } from "../address-pattern.ts"
import { destinationOf } from "./destination.ts"
import type { HeaderChange, RequestRule, RuledRequest } from "./rule.ts"
import type { RuleIndex } from "./rule-index.ts"
import { keysOfRequest, type RequestKeys } from "./rule-keys.ts"
import { isLate } from "./rule-test.ts"

/** The rules of one extension. */
export interface ExtensionRules {
  readonly sets: ReadonlyMap<string, RuleIndex>
  /** Whether it may redirect the request, or change its headers. */
  readonly mayChange: (request: RuledRequest) => boolean
  /** It may do nothing else either where it may not change requests. */
  readonly needsSites: boolean
}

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

interface Judgement {
  readonly verdict?: Verdict | undefined
  /** Rules that change headers, the most important of each extension first. */
  readonly headers: ReadonlyArray<FoundRule>
  /** Rules that kept others from counting. */
  readonly passed: ReadonlyArray<FoundRule>
  /** The rules that let everything pass that this document will ask for, with their priority. */
  readonly allowed: ReadonlyMap<string, number>
}

/** Of equal priority, the one that comes first counts. */
const ORDER = ["allow", "allowAllRequests", "block", "upgradeScheme", "redirect"]

const priorityOf = ({ rule }: FoundRule): number => rule.priority ?? 1

const placeOf = ({ rule }: FoundRule): number => ORDER.indexOf(rule.action.type)

const byImportance = (a: FoundRule, b: FoundRule): number => priorityOf(b) - priorityOf(a) || placeOf(a) - placeOf(b)

const typeOf = ({ rule }: FoundRule): string => rule.action.type

const matching = (
  extension: string,
  { sets, mayChange, needsSites }: ExtensionRules,
  request: RuledRequest,
  keys: RequestKeys,
): ReadonlyArray<FoundRule> => {
  const found = [...sets].flatMap(([set, index]) =>
    index.matching(request, keys).map((rule) => ({ extension, set, rule })),
  )
  const isBound = (one: FoundRule) => needsSites || typeOf(one) === "redirect" || typeOf(one) === "modifyHeaders"
  return found.some(isBound) && !mayChange(request) ? found.filter((one) => !isBound(one)) : found
}

interface OwnVerdict {
  readonly verdict?: Verdict
  /** What only changes headers has to be more important than this. */
  readonly floor: number
  readonly passed?: FoundRule
}

/** What one extension makes of the request. `general` is the priority with which it lets everything here pass. */
const decide = (found: ReadonlyArray<FoundRule>, request: RuledRequest, general: number): OwnVerdict => {
  for (const by of found.toSorted(byImportance)) {
    if (typeOf(by) === "modifyHeaders") continue
    if (general >= priorityOf(by)) break
    if (typeOf(by).startsWith("allow")) return { floor: priorityOf(by), passed: by }
    if (typeOf(by) === "block") return { floor: general, verdict: { by } }
    const redirect = destinationOf(by.rule, request)
    if (redirect !== undefined) return { floor: general, verdict: { by, redirect } }
  }
  return { floor: general }
}

/**
 * What the rules of all extensions make of a request. One that an extension lets pass may still be blocked by another.
 * `allowed` holds what the documents above have been granted.
 */
export const judge = (
  request: RuledRequest,
  extensions: ReadonlyMap<string, ExtensionRules>,
  allowed: ReadonlyMap<string, number>,
): Judgement => {
  if (isStore(request.url)) return { headers: [], passed: [], allowed }
  const keys = keysOfRequest(request)
  const granted = new Map(allowed)
  const headers: Array<FoundRule> = []
  const passed: Array<FoundRule> = []
  let verdict: Verdict | undefined
  for (const [extension, rules] of extensions) {
    const found = matching(extension, rules, request, keys)
    if (found.length === 0) continue
    const general = allowed.get(extension) ?? Number.NEGATIVE_INFINITY
    const open = found.filter((one) => typeOf(one) === "allowAllRequests").map(priorityOf)
    if (open.length > 0) granted.set(extension, Math.max(general, ...open))
    const own = decide(found, request, general)
    if (own.passed) passed.push(own.passed)
    const changes = found.filter((one) => typeOf(one) === "modifyHeaders" && priorityOf(one) > own.floor)
    headers.push(...changes.toSorted(byImportance))
    // What could be decided before the answer has been.
    if (own.verdict === undefined || (request.answer && !isLate(own.verdict.by.rule))) continue
    if (verdict === undefined || (verdict.redirect !== undefined && own.verdict.redirect === undefined))
      verdict = own.verdict
  }
  return { verdict, headers, passed, allowed: granted }
}

/** Between the values of a request's header. */
const SEPARATORS: Readonly<Record<string, string>> = { cookie: "; ", "user-agent": " " }

/** Once a rule has removed a header nothing else changes it, and to what a rule has set or added others only add. */
export const changeHeaders = (headers: Headers, changes: ReadonlyArray<HeaderChange>, isAnswer = false): boolean => {
  const decided = new Map<string, HeaderChange["operation"]>()
  for (const { header, operation, value = "" } of changes) {
    const name = header.toLowerCase()
    const before = decided.get(name)
    if (before === "remove" || (before !== undefined && operation !== "append")) continue
    decided.set(name, operation)
    const there = headers.get(name)
    if (operation === "remove") headers.delete(name)
    else if (operation === "set" || there === null) headers.set(name, value)
    else if (isAnswer) headers.append(name, value)
    else headers.set(name, there + (SEPARATORS[name] ?? ", ") + value)
  }
  return decided.size > 0
}
