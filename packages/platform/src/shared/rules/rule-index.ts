import type { RequestRule, RuledRequest } from "./rule.ts"
import type { RequestKeys } from "./rule-keys.ts"
import { applies } from "./rule-test.ts"

/**
 * A set of rules as texts and numbers. As objects, the many thousands that a blocker has would hold up the window whenever its
 * garbage is collected.
 */
export interface CompiledRules {
  /** Each rule as JSON, one after the other. */
  readonly text: string
  /** Where each rule begins in the text, and where the last one ends. */
  readonly places: Uint32Array
  /** Three columns of equal length, in the order of the first two: a key, and a rule to be found by it. */
  readonly table: Uint32Array
  /** Rules that nothing in an address leads to. */
  readonly always: ReadonlyArray<number>
  readonly hasHeaders: boolean
}

const MASK = 0x3ffff

/** Of thousands of rules only the few are read and tried that have something in common with the request. */
export class RuleIndex {
  readonly #rules: CompiledRules
  /** Marks the ends of the keys that there are. Most keys of a request end otherwise, and needn't be searched for. */
  readonly #ends = new Uint8Array(MASK + 1)
  readonly #read = new Map<number, RequestRule>()

  constructor(rules: CompiledRules) {
    this.#rules = rules
    for (const first of rules.table.subarray(0, rules.table.length / 3)) this.#ends[first & MASK] = 1
  }

  get hasHeaders(): boolean {
    return this.#rules.hasHeaders
  }

  get hasExpressions(): boolean {
    return this.#rules.text.includes('"regexFilter":')
  }

  matching(request: RuledRequest, keys: RequestKeys): ReadonlyArray<RequestRule> {
    const tried = new Set<number>()
    const found: Array<RequestRule> = []
    const test = (number: number) => {
      if (tried.has(number)) return
      tried.add(number)
      const rule = this.#rule(number)
      if (applies(rule, request, keys)) found.push(rule)
    }
    const { hosts, askers, grams } = keys
    for (const [first, second] of hosts) this.#each(first, second, test)
    for (const [first, second] of askers) this.#each(first, second, test)
    for (let at = 0; at < grams.length; at += 2) this.#each(grams[at] ?? 0, grams[at + 1] ?? 0, test)
    this.#rules.always.forEach(test)
    return found
  }

  #rule(number: number): RequestRule {
    const { text, places } = this.#rules
    const known = this.#read.get(number)
    if (known) return known
    const rule = JSON.parse(text.slice(places[number], places[number + 1])) as RequestRule
    this.#read.set(number, rule)
    return rule
  }

  #each(first: number, second: number, run: (rule: number) => void): void {
    if (this.#ends[first & MASK] === 0) return
    const { table } = this.#rules
    const length = table.length / 3
    let [low, high] = [0, length]
    while (low < high) {
      const middle = (low + high) >>> 1
      const there = table[middle] ?? 0
      if (there < first || (there === first && (table[length + middle] ?? 0) < second)) low = middle + 1
      else high = middle
    }
    for (; low < length && table[low] === first && table[length + low] === second; low++)
      run(table[2 * length + low] ?? 0)
  }
}
