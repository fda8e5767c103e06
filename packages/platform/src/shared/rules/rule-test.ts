/*
 * Decides whether a rule applies to a request. applies goes through the conditions and leaves the
 * address for last, where a regexFilter leads to expressionFor and a urlFilter to matchesFilter.
 * Expressions are made on demand by the function handed to useExpressions, and are kept for each
 * rule object, as domain sets are for each list. Rules therefore have to be reused, as RuleIndex
 * does, and not changed after their first use.
 */
import { wordsOf } from "../expression-text.ts"
import type { Expression, makeExpression } from "../expressions.ts"
import { matchesOne } from "../glob.ts"
import type { HeaderCondition, RequestRule, RuledRequest } from "./rule.ts"
import type { RequestKeys } from "./rule-keys.ts"
import { matchesFilter } from "./url-filter.ts"

/**
 * The array itself is the key, so a list changed after its first use would still be judged by the
 * old set. Being weak, the map keeps no list alive.
 */
const sets = new WeakMap<ReadonlyArray<string>, ReadonlySet<string>>()

/** Whether the host is one of the domains or lies below one. */
const isUnder = (host: string, domains: ReadonlyArray<string>): boolean => {
  const set = sets.get(domains) ?? new Set(domains)
  sets.set(domains, set)
  // Takes one label off at a time: x.b.com is looked up as x.b.com, b.com and com. That is why
  // bb.com doesn't count as lying under b.com.
  for (let from = 0; ; from = host.indexOf(".", from) + 1) {
    if (set.has(host.slice(from))) return true
    if (!host.includes(".", from)) return false
  }
}

/**
 * With such an ending three labels make the site, otherwise two: news.example.co.uk gives
 * example.co.uk, and static.example.com gives example.com.
 */
const SHORT_SUFFIX = /\.(?:co|com|net|org|gov|edu|ac|ne|or|go)\.[a-z]{2}$/

/** The part of a host that its owner registered. */
export const siteOf = (host: string): string =>
  /^[\d.]+$|:/.test(host)
    ? host
    : host
        .split(".")
        .slice(SHORT_SUFFIX.test(host) ? -3 : -2)
        .join(".")

let make: typeof makeExpression | undefined

/** Until then, no rule with an expression counts. */
export const useExpressions = (given: typeof makeExpression): void => {
  make = given
}

export const knowsExpressions = (): boolean => make !== undefined

interface Known {
  readonly words: ReadonlyArray<string>
  expression?: Expression | undefined
}

const known = new WeakMap<RequestRule, Known>()

/** The rule's expression, if it could fit the address, given in small letters. One that can't be read fits none. */
export const expressionFor = (rule: RequestRule, small: string): Expression | undefined => {
  const { regexFilter = "", isUrlFilterCaseSensitive: isStrict } = rule.condition
  // Has to come before anything is remembered, or a rule asked about too early would be kept as
  // one that can't be read.
  if (make === undefined) return undefined
  const own: Known = known.get(rule) ?? { words: wordsOf(regexFilter) }
  known.set(rule, own)
  if (!own.words.every((word) => small.includes(word))) return undefined
  // Asks for the property and not its value: a failed attempt leaves it there as undefined, so
  // that a broken expression isn't tried again for each request.
  if (!("expression" in own))
    try {
      own.expression = make(regexFilter, isStrict === true)
    } catch {
      own.expression = undefined
    }
  return own.expression
}

const fitsAddress = (rule: RequestRule, url: string, small: string): boolean => {
  const { urlFilter, regexFilter, isUrlFilterCaseSensitive: isStrict } = rule.condition
  if (regexFilter !== undefined) return expressionFor(rule, small)?.test(url) ?? false
  if (urlFilter === undefined) return true
  return isStrict ? matchesFilter(urlFilter, url) : matchesFilter(urlFilter.toLowerCase(), small)
}

/** Whether the rule has to wait for the server's answer. */
export const isLate = ({ condition }: RequestRule): boolean =>
  condition.responseHeaders !== undefined || condition.excludedResponseHeaders !== undefined

const hasHeader = (answer: Headers, conditions: ReadonlyArray<HeaderCondition>): boolean =>
  conditions.some(({ header, values, excludedValues }) => {
    const value = answer.get(header)
    return (
      value !== null && (!values || matchesOne(values, value)) && !(excludedValues && matchesOne(excludedValues, value))
    )
  })

const fitsAnswer = ({ condition }: RequestRule, answer: Headers | undefined): boolean => {
  const { responseHeaders: wanted, excludedResponseHeaders: unwanted } = condition
  // Without an answer this is false even for a rule that has only excluded headers, so such a rule
  // waits too.
  return answer !== undefined && (!wanted || hasHeader(answer, wanted)) && !(unwanted && hasHeader(answer, unwanted))
}

/** Everything that a rule may ask for, the cheapest first. */
export const applies = (rule: RequestRule, request: RuledRequest, { isForeign, small }: RequestKeys): boolean => {
  const { condition } = rule
  const { host, initiator, method, type, top, page } = request
  const { resourceTypes: types, excludedResourceTypes: otherTypes, requestMethods: methods } = condition
  // resourceTypes wins over excludedResourceTypes. A rule with neither fits everything but
  // main_frame, while one that excludes only images does fit main_frame.
  if (types ? !types.includes(type) : otherTypes ? otherTypes.includes(type) : type === "main_frame") return false
  if (methods && !methods.includes(method)) return false
  if (condition.excludedRequestMethods?.includes(method)) return false
  if (condition.tabIds && !condition.tabIds.includes(page)) return false
  if (condition.excludedTabIds?.includes(page)) return false
  // For firstParty the inner comparison is false, which passes only if isForeign is false as well.
  if (condition.domainType && (condition.domainType === "thirdParty") !== isForeign) return false
  if (condition.initiatorDomains && !isUnder(initiator, condition.initiatorDomains)) return false
  if (condition.excludedInitiatorDomains && isUnder(initiator, condition.excludedInitiatorDomains)) return false
  if (condition.topDomains && !isUnder(top, condition.topDomains)) return false
  if (condition.excludedTopDomains && isUnder(top, condition.excludedTopDomains)) return false
  if (condition.requestDomains && !isUnder(host, condition.requestDomains)) return false
  if (condition.excludedRequestDomains && isUnder(host, condition.excludedRequestDomains)) return false
  if (isLate(rule) && !fitsAnswer(rule, request.answer)) return false
  return fitsAddress(rule, request.url, small)
}
