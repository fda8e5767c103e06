/*
 * Compiles request rules into a form that is searched by key instead of rule by rule. Each rule
 * gets keys from its condition, and those become rows of a sorted number table; a rule without any
 * key lands in `always`. The rules themselves are joined into one string of JSON, with `places`
 * telling where each begins, so that one can be parsed alone. A rule's number is its index in the
 * given list throughout.
 */
import type { RequestRule } from "./rule.ts"
import type { CompiledRules } from "./rule-index.ts"
import { GRAM, type Key, keyOf } from "./rule-keys.ts"
import { isLate } from "./rule-test.ts"

/** A rule for very many hosts isn't held against all of them: it is found by the right one. */
const MOST_LISTED = 50
const AT_ONCE = 500

/**
 * The host must be followed by a sign that ends it: `||ads.example.com^` gives `ads.example.com`,
 * but `||example.co` gives nothing, as it also fits `example.com`.
 */
const HOST = /^\|\|([a-z\d-]+(?:\.[a-z\d-]+)+)(?=[\^/:|])/i

/**
 * Picks the piece of the filter that the fewest earlier rules were filed under, so that no key
 * gathers too many. Wildcards and anchors split the text, because only literal characters are sure
 * to stand in a matching address. Undefined when all literal parts are shorter than `GRAM`.
 */
const rarestGram = (filter: string, counts: Map<string, number>): string | undefined => {
  let rarest: string | undefined
  let least = Number.POSITIVE_INFINITY
  for (const text of filter.toLowerCase().split(/[*^|]/))
    for (let at = 0; at + GRAM <= text.length && least > 0; at++) {
      const gram = text.slice(at, at + GRAM)
      const count = counts.get(gram) ?? 0
      if (count < least) [rarest, least] = [gram, count]
    }
  if (rarest !== undefined) counts.set(rarest, least + 1)
  return rarest
}

/**
 * One kind of key is enough, and the first that the condition offers is taken. Several keys of a
 * rule are alternatives, one for each domain.
 */
const keysOfRule = ({ condition }: RequestRule, counts: Map<string, number>): ReadonlyArray<Key> => {
  const { requestDomains, initiatorDomains, urlFilter = "" } = condition
  if (requestDomains) return requestDomains.map((domain) => keyOf("Host", domain))
  const host = HOST.exec(urlFilter)?.[1]
  if (host) return [keyOf("Host", host.toLowerCase())]
  const gram = rarestGram(urlFilter, counts)
  if (gram) return [keyOf("Gram", gram)]
  return initiatorDomains?.map((domain) => keyOf("Asker", domain)) ?? []
}

/**
 * The long list is left out of the text, so for such a rule only its host keys still tell which
 * hosts it is for.
 */
const textOf = (rule: RequestRule): string => {
  const { requestDomains, ...condition } = rule.condition
  return JSON.stringify(requestDomains && requestDomains.length > MOST_LISTED ? { ...rule, condition } : rule)
}

/** Takes long for a blocker's rules, and lets others have their turn in between. */
export const compileRules = async (rules: ReadonlyArray<RequestRule>): Promise<CompiledRules> => {
  const counts = new Map<string, number>()
  const entries: Array<readonly [first: number, second: number, rule: number]> = []
  const always: Array<number> = []
  const texts: Array<string> = []
  const places = new Uint32Array(rules.length + 1)
  for (const [number, rule] of rules.entries()) {
    const keys = keysOfRule(rule, counts)
    if (keys.length === 0) always.push(number)
    for (const [first, second] of keys) entries.push([first, second, number])
    const text = textOf(rule)
    texts.push(text)
    // Texts of 120 and 80 characters give 0, 120, 200: rule n runs from `places[n]` to `places[n +
    // 1]`, hence the one extra entry.
    places[number + 1] = (places[number] ?? 0) + text.length
    if (number % AT_ONCE === AT_ONCE - 1) await new Promise((resolve) => setTimeout(resolve))
  }
  entries.sort((a, b) => a[0] - b[0] || a[1] - b[1])
  // Stored by column: with N entries, row r has its key at r and N + r, and its rule at 2N + r.
  const table = new Uint32Array(3 * entries.length)
  entries.forEach((entry, row) => entry.forEach((value, column) => (table[column * entries.length + row] = value)))
  const hasHeaders = rules.some((rule) => rule.action.type === "modifyHeaders" || isLate(rule))
  return { text: texts.join(""), places, table, always, hasHeaders }
}
