/*
 * Works out the address to which a redirecting or upgrading rule sends a request. destinationOf
 * takes a raw address from wanted, which picks the scheme upgrade, a fixed address, a transform or
 * a substitution, in that order, and then parses it into its normal form. Undefined stands for no
 * redirect, and decide in judge.ts then goes on to the next rule.
 */
import type { RequestRule, RuledRequest, UrlTransform } from "./rule.ts"
import { expressionFor } from "./rule-test.ts"

type QueryTransform = NonNullable<UrlTransform["queryTransform"]>

const encoded = (text: string): string => encodeURIComponent(text).replaceAll("%20", "+")

/** Leaves the other parameters as they are written. */
const transformedQuery = (query: string, { removeParams = [], addOrReplaceParams = [] }: QueryTransform): string => {
  const removed = new Set(removeParams.map(encoded))
  // A copy, because splice uses the entries up, while RuleIndex keeps the rule and its lists for
  // later requests.
  const waiting = [...addOrReplaceParams]
  const parts = query.replace(/^\?/, "").split("&").filter(Boolean)
  const changed = parts.flatMap((part) => {
    const name = part.replace(/=.*$/s, "")
    if (removed.has(name)) return []
    // An entry replaces one parameter and is then gone: with a single entry for b, b=1&b=2 has its
    // first b changed and its second left.
    const place = waiting.findIndex(({ key }) => encoded(key) === name)
    const [replacement] = place < 0 ? [] : waiting.splice(place, 1)
    return replacement ? [`${name}=${encoded(replacement.value)}`] : [part]
  })
  const added = waiting.filter(({ replaceOnly }) => !replaceOnly)
  return [...changed, ...added.map(({ key, value }) => `${encoded(key)}=${encoded(value)}`)].join("&")
}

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
  // Comes after query has been set, since it works on the query that the address has by then.
  if (queryTransform) url.search = transformedQuery(url.search, queryTransform)
  return url.href
}

const substituted = (rule: RequestRule, url: string, substitution: string): string | undefined => {
  const found = expressionFor(rule, url.toLowerCase())?.find(url)
  if (!found) return undefined
  const { index, groups } = found
  // One digit is read, so \12 means group 1 followed by a 2. A group that is undefined gives empty
  // text.
  const text = substitution.replace(/\\(\d|\\)/g, (_, sign: string) =>
    sign === "\\" ? "\\" : (groups[Number(sign)] ?? ""),
  )
  return url.slice(0, index) + text + url.slice(index + (groups[0] ?? "").length)
}

const wanted = (rule: RequestRule, url: string): string | undefined => {
  const { type, redirect = {} } = rule.action
  if (type === "upgradeScheme") return url.replace(/^http:/, "https:")
  if (redirect.url !== undefined) return redirect.url
  if (redirect.transform) return transformed(url, redirect.transform)
  return redirect.regexSubstitution === undefined ? undefined : substituted(rule, url, redirect.regexSubstitution)
}

/** Where the rule sends the request. Nothing when that is nowhere, or where the request goes already. */
export const destinationOf = (rule: RequestRule, { url }: RuledRequest): string | undefined => {
  const destination = URL.parse(wanted(rule, url) ?? "")?.href
  // Parsing has put the scheme in small letters, so one spelling is enough to test.
  return destination === url || destination?.startsWith("javascript:") ? undefined : destination
}
