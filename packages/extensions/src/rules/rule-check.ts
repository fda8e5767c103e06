/*
 * Decides which rules of an extension can be used, and says why not in words it can be given.
 * `problemOf` checks a single rule and returns the first problem, going on to the checks for its
 * kind of action. `usableRules` leaves out the bad rules of a file, while `updatedRules` throws at
 * the first one and also checks ids and totals. Regular expressions are compiled only in
 * `checkRegexes`, which is asynchronous, so a caller that needs that answer has to await it
 * separately.
 */
import { regexProblems } from "./expressions.ts"
import type { Rule } from "./rule.ts"
import { requestRule } from "./rule-shape.ts"

/**
 * A list may be exactly as long as its limit; `countProblem` refuses only what goes beyond.
 */
export const LIMITS = {
  dynamic: 30_000,
  session: 5_000,
  unsafe: 5_000,
  regex: 1_000,
  static: 330_000,
  sets: 50,
} as const

const SCHEMES = ["http", "https", "ftp", "chrome-extension"]
/** To the others of a request's headers nothing can be added. */
const APPENDED = new Set(
  "accept accept-encoding accept-language access-control-request-headers cache-control connection content-language cookie forwarded if-match if-none-match keep-alive range te trailer transfer-encoding upgrade user-agent via want-digest x-forwarded-for".split(
    " ",
  ),
)
const ACTIONS = ["block", "redirect", "allow", "upgradeScheme", "modifyHeaders", "allowAllRequests"]
/**
 * The others, `redirect` and `modifyHeaders`, count towards the `unsafe` limit as well as the
 * total: 6,000 dynamic redirects are too many, though 30,000 dynamic rules may exist.
 */
const SAFE = ["block", "allow", "allowAllRequests", "upgradeScheme"]
/**
 * At least one character, and no space or colon, as either would end the name in a header line.
 */
const HEADER_NAME = /^[!#$%&'*+.^_`|~\w-]+$/
const PAIRS = [
  ["resourceTypes", "excludedResourceTypes", "resource type"],
  ["requestMethods", "excludedRequestMethods", "request method"],
  ["tabIds", "excludedTabIds", "tab ID"],
] as const
const NOT_EMPTY = [
  "resourceTypes",
  "requestMethods",
  "initiatorDomains",
  "requestDomains",
  "topDomains",
  "tabIds",
] as const

/**
 * `problemOf` has made sure that `condition` is an object and the action's type is known. The
 * order of the checks decides which problem is told when there are several.
 */
const conditionProblem = ({ condition, action }: Rule, isSession: boolean): string | undefined => {
  const { urlFilter, regexFilter, resourceTypes = [] } = condition
  // A missing key gives undefined here, not 0, so only a list that is given and empty is refused.
  const empty = NOT_EMPTY.find((key) => condition[key]?.length === 0)
  if (empty) return `cannot have an empty list as the value for the "${empty}" key.`
  for (const [wanted, unwanted, name] of PAIRS) {
    const others: ReadonlyArray<unknown> = condition[unwanted] ?? []
    if (condition[wanted]?.some((one) => others.includes(one))) return `includes and excludes the same ${name}.`
  }
  // An empty `excludedTabIds` counts as given too, and is refused outside a session.
  const ofTab = (["tabIds", "excludedTabIds"] as const).find((key) => condition[key])
  if (ofTab && !isSession)
    return `specifies "${ofTab}" key. Only session-scoped rules can specify the "tabIds" and "excludedTabIds" keys.`
  if (urlFilter !== undefined && regexFilter !== undefined)
    return 'can only specify one of "urlFilter" or "regexFilter" keys.'
  // Both may be missing, and an undefined text passes the two checks.
  for (const [key, text] of Object.entries({ urlFilter, regexFilter })) {
    if (text === "") return `cannot have an empty value for the "${key}" key.`
    if (text && /[^\0-\x7f]/.test(text)) return `cannot have non-ascii characters as part of "${key}" key.`
  }
  if (urlFilter?.startsWith("||*")) return 'specifies an incorrect value for the "urlFilter" key.'
  // `every` is true for an empty list, so the length has to be asked as well: without
  // `resourceTypes`, an `allowAllRequests` rule is refused.
  const isForDocuments = resourceTypes.length > 0 && resourceTypes.every((type) => /^(main|sub)_frame$/.test(type))
  if (action.type === "allowAllRequests" && !isForDocuments)
    return 'is invalid. "allowAllRequests" action can only be specified for "main_frame" and "sub_frame" resource types.'
  return undefined
}

const redirectProblem = ({ condition, action: { redirect } }: Rule): string | undefined => {
  const { url, extensionPath, transform, regexSubstitution } = redirect ?? {}
  // What counts is being given, not being filled: an empty `url` is one of the four and fails
  // later as an address. A missing `redirect` gives a count of 0 and two kinds give 2, and both
  // are refused.
  if ([url, extensionPath, transform, regexSubstitution].filter((one) => one !== undefined).length !== 1)
    return 'must specify exactly one of "url", "extensionPath", "transform" or "regexSubstitution" for the "action.redirect" key.'
  if (url?.startsWith("javascript:"))
    return 'specifies an incorrect value for the "action.redirect.url" key. Redirects to javascript urls are not supported.'
  if (url !== undefined && !URL.canParse(url)) return 'does not provide a valid URL for "action.redirect.url" key.'
  if (extensionPath !== undefined && !extensionPath.startsWith("/"))
    return 'does not provide a valid URL for "action.redirect.extensionPath" key.'
  if (regexSubstitution !== undefined && condition.regexFilter === undefined)
    return `can't specify "action.redirect.regexSubstitution" key without specifying "condition.regexFilter" key.`
  // An empty `query` is a value as well, so it can't stand beside `queryTransform` either.
  if (transform?.query !== undefined && transform.queryTransform)
    return 'cannot specify both "action.redirect.transform.query" and "action.redirect.transform.queryTransform" keys.'
  if (transform?.scheme !== undefined && !SCHEMES.includes(transform.scheme))
    return `specifies a disallowed scheme for "action.redirect.transform.scheme" key. Allowed schemes are: [${SCHEMES.join(",")}].`
  return undefined
}

const headersProblem = ({ action: { requestHeaders = [], responseHeaders = [] } }: Rule): string | undefined => {
  if (requestHeaders.length + responseHeaders.length === 0)
    return 'does not specify a value for "action.requestHeaders" or "action.responseHeaders" key. At least one of these keys must be specified with a non-empty list.'
  // An empty value counts as given: it may be set or appended, but not stand with `remove`.
  for (const { header, operation, value } of [...requestHeaders, ...responseHeaders]) {
    if (!HEADER_NAME.test(header)) return "must specify a valid header name to be modified."
    if (operation === "remove" && value !== undefined)
      return "must not provide a header value for a header to be removed."
    if (operation !== "remove" && value === undefined) return "must provide a value for a header to be appended/set."
    // Headers take no others, and where one can't be set none is.
    if (/[\0\r\n]|[^\0-\xff]/.test(value ?? "")) return "specifies an invalid header value."
  }
  // Only request headers have such a list; to response headers any valid name can be appended.
  // Names are compared in lower case, so `Cookie` passes and `DNT` doesn't.
  const fixed = requestHeaders.find(
    ({ header, operation }) => operation === "append" && !APPENDED.has(header.toLowerCase()),
  )
  return (
    fixed && `specifies an invalid request header to be appended. The header "${fixed.header}" does not support it.`
  )
}

/** Why the rule can't be used, in the words that extensions know. */
const problemOf = (rule: Rule, isSession: boolean): string | undefined => {
  // The shape is checked first because the later checks read `condition` and `action` without
  // asking. A missing priority counts as 1, while 0 and 1.5 are refused.
  const { id, priority = 1, condition, action } = rule
  if (!Number.isInteger(id) || id < 1) return 'specifies an incorrect value for the "id" key.'
  if (!Number.isInteger(priority) || priority < 1) return 'specifies an incorrect value for the "priority" key.'
  if (typeof condition !== "object" || condition === null)
    return 'specifies an incorrect value for the "condition" key.'
  if (!ACTIONS.includes(action?.type)) return 'specifies an incorrect value for the "action.type" key.'
  const problem = conditionProblem(rule, isSession)
  if (problem !== undefined) return problem
  if (action.type === "redirect") return redirectProblem(rule)
  return action.type === "modifyHeaders" ? headersProblem(rule) : undefined
}

/** Those that can be used: Chromium passes over the others in an extension's files. One of them would stop what others block. */
export const usableRules = (rules: unknown): ReadonlyArray<Rule> => {
  if (!Array.isArray(rules)) return []
  return rules.flatMap((given: unknown) => {
    try {
      // `requestRule` may throw on a wrong shape, which leaves out that rule alone. Its result is
      // what gets returned, not the object from the file. With `false`, rules that name tabs are
      // left out too.
      const rule: Rule = requestRule(given, "rule")
      return problemOf(rule, false) === undefined ? [rule] : []
    } catch {
      return []
    }
  })
}

const REGEX_PROBLEMS = {
  syntaxError: 'specifies an incorrect value for the "regexFilter" key.',
  memoryLimitExceeded: 'was skipped as the "regexFilter" value exceeded the 2KB memory limit when compiled.',
}

/** Fails when one of them has a regular expression that Chromium wouldn't take. */
export const checkRegexes = async (rules: ReadonlyArray<Rule>): Promise<void> => {
  // The optional chaining lets rules through that `problemOf` hasn't seen yet; one without a
  // condition is just not looked at.
  const own = rules.filter(({ condition }) => typeof condition?.regexFilter === "string")
  const problems = await regexProblems(
    own.map(({ condition, action }) => ({
      regex: condition.regexFilter ?? "",
      isCaseSensitive: condition.isUrlFilterCaseSensitive === true,
      requireCapturing: action?.redirect?.regexSubstitution !== undefined,
    })),
  )
  // The problems come in the order of `own`, so the same index finds the rule. If there are none,
  // `at` is -1 and `problem` is undefined.
  const at = problems.findIndex((problem) => problem !== undefined)
  const problem = problems[at]
  if (problem !== undefined) throw new Error(`Rule with id ${own[at]?.id} ${REGEX_PROBLEMS[problem]}`)
}

export interface RulesUpdate {
  readonly removeRuleIds?: ReadonlyArray<number>
  readonly addRules?: ReadonlyArray<Rule>
}

/**
 * Counts the list as it would be after the update, so removing rules makes room for those added in
 * the same call.
 */
const countProblem = (rules: ReadonlyArray<Rule>, isSession: boolean): string | undefined => {
  const name = isSession ? "Session" : "Dynamic"
  if (rules.length > LIMITS[isSession ? "session" : "dynamic"]) return `${name} rule count exceeded.`
  if (rules.filter(({ action }) => !SAFE.includes(action.type)).length > LIMITS.unsafe)
    return `${name} unsafe rule count exceeded.`
  if (rules.filter(({ condition }) => condition.regexFilter !== undefined).length > LIMITS.regex)
    return `${name} regex rule count exceeded.`
  return undefined
}

/** Fails without any change when a rule can't be used. */
export const updatedRules = (
  rules: ReadonlyArray<Rule>,
  { removeRuleIds, addRules }: RulesUpdate,
  isSession: boolean,
): ReadonlyArray<Rule> => {
  const removed = new Set(removeRuleIds ?? [])
  const kept = rules.filter(({ id }) => !removed.has(id))
  // Ids of removed rules aren't in here, which lets an update replace a rule under its own id.
  // Added ids join the set one by one, so two new rules with the same id are refused at the
  // second.
  const ids = new Set(kept.map(({ id }) => id))
  for (const rule of addRules ?? []) {
    const problem = ids.has(rule.id) ? "does not have a unique ID." : problemOf(rule, isSession)
    if (problem !== undefined) throw new Error(`Rule with id ${rule.id} ${problem}`)
    ids.add(rule.id)
  }
  // The given list is left as it was, and the caller has to store the new one. Kept rules come
  // first, then the added ones in their order.
  const all = [...kept, ...(addRules ?? [])]
  const problem = countProblem(all, isSession)
  if (problem !== undefined) throw new Error(problem)
  return all
}
