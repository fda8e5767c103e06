import { globSource } from "./glob.ts"
import type { HeaderCondition, RequestRule, RuledRequest } from "./rule.ts"

const sets = new WeakMap<ReadonlyArray<string>, ReadonlySet<string>>()

/** Whether the host is one of the domains or lies below one. */
const isUnder = (host: string, domains: ReadonlyArray<string>): boolean => {
  const set = sets.get(domains) ?? new Set(domains)
  sets.set(domains, set)
  for (let from = 0; ; from = host.indexOf(".", from) + 1) {
    if (set.has(host.slice(from))) return true
    if (!host.includes(".", from)) return false
  }
}

const SHORT_SUFFIX = /\.(?:co|com|net|org|gov|edu|ac|ne|or|go)\.[a-z]{2}$/

/** The part of a host that its owner registered. */
export const siteOf = (host: string): string =>
  /^[\d.]+$|:/.test(host)
    ? host
    : host
        .split(".")
        .slice(SHORT_SUFFIX.test(host) ? -3 : -2)
        .join(".")

const PARTS: Readonly<Record<string, string>> = { "*": ".*", "^": "(?:[^\\w.%-]|$)" }

const filterSource = (filter: string): string => {
  const [, start = "", middle = "", end = ""] = /^(\|\|?)?(.*?)(\|)?$/s.exec(filter) ?? []
  const from = start === "||" ? "^[a-z][a-z\\d+.-]*://(?:[^/?#]*\\.)?" : start === "|" ? "^" : ""
  const text = middle.replace(/[.*+?^${}()|[\]\\]/g, (sign) => PARTS[sign] ?? `\\${sign}`)
  return from + text + (end === "|" ? "$" : "")
}

const expressions = new WeakMap<RequestRule, RegExp | undefined>()

/** What the rule's filter looks for; one that can't be read finds nothing. */
export const expressionOf = (rule: RequestRule): RegExp | undefined => {
  if (expressions.has(rule)) return expressions.get(rule)
  const { urlFilter, regexFilter, isUrlFilterCaseSensitive: isStrict } = rule.condition
  let expression: RegExp | undefined
  try {
    const source = regexFilter ?? (urlFilter === undefined ? undefined : filterSource(urlFilter))
    expression = source === undefined ? undefined : new RegExp(source, isStrict ? "" : "i")
  } catch {
    expression = /(?!)/
  }
  expressions.set(rule, expression)
  return expression
}

/** Whether the rule has to wait for the server's answer. */
export const isLate = ({ condition }: RequestRule): boolean =>
  condition.responseHeaders !== undefined || condition.excludedResponseHeaders !== undefined

const isValue = (value: string, patterns: ReadonlyArray<string>): boolean =>
  patterns.some((pattern) => new RegExp(globSource(pattern), "is").test(value))

const hasHeader = (answer: Headers, conditions: ReadonlyArray<HeaderCondition>): boolean =>
  conditions.some(({ header, values, excludedValues }) => {
    const value = answer.get(header)
    return value !== null && (!values || isValue(value, values)) && !(excludedValues && isValue(value, excludedValues))
  })

const fitsAnswer = ({ condition }: RequestRule, answer: Headers | undefined): boolean => {
  const { responseHeaders: wanted, excludedResponseHeaders: unwanted } = condition
  return answer !== undefined && (!wanted || hasHeader(answer, wanted)) && !(unwanted && hasHeader(answer, unwanted))
}

/** Everything that a rule may ask for, the cheapest first. `isForeign` says that the asker belongs to another site. */
export const applies = (rule: RequestRule, request: RuledRequest, isForeign: boolean): boolean => {
  const { condition } = rule
  const { host, initiator, method, type, top, page } = request
  const { resourceTypes: types, excludedResourceTypes: otherTypes, requestMethods: methods } = condition
  if (types ? !types.includes(type) : otherTypes ? otherTypes.includes(type) : type === "main_frame") return false
  if (methods && !methods.includes(method)) return false
  if (condition.excludedRequestMethods?.includes(method)) return false
  if (condition.tabIds && !condition.tabIds.includes(page)) return false
  if (condition.excludedTabIds?.includes(page)) return false
  if (condition.domainType && (condition.domainType === "thirdParty") !== isForeign) return false
  if (condition.initiatorDomains && !isUnder(initiator, condition.initiatorDomains)) return false
  if (condition.excludedInitiatorDomains && isUnder(initiator, condition.excludedInitiatorDomains)) return false
  if (condition.topDomains && !isUnder(top, condition.topDomains)) return false
  if (condition.excludedTopDomains && isUnder(top, condition.excludedTopDomains)) return false
  if (condition.requestDomains && !isUnder(host, condition.requestDomains)) return false
  if (condition.excludedRequestDomains && isUnder(host, condition.excludedRequestDomains)) return false
  if (isLate(rule) && !fitsAnswer(rule, request.answer)) return false
  return expressionOf(rule)?.test(request.url) ?? true
}
