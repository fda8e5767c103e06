import type { RuledRequest } from "./rule.ts"
import { siteOf } from "./rule-test.ts"

/** Filters are found by so many letters in a row. */
export const GRAM = 5

/** What a rule is found by: two numbers, which together never meet by chance. */
export type Key = readonly [number, number]

/** Hosts, askers and parts of addresses have keys of their own. */
type KeyKind = "Host" | "Asker" | "Gram"

const SEEDS: Readonly<Record<KeyKind, number>> = { Host: 0x811c9dc5, Asker: 0x1b873593, Gram: 0x9e3779b9 }

export const keyOf = (kind: KeyKind, text: string, from = 0, to = text.length): Key => {
  let first = SEEDS[kind]
  let second = ~first
  for (let at = from; at < to; at++) {
    const code = text.charCodeAt(at)
    first = Math.imul(first ^ code, 0x01000193)
    second = Math.imul(second ^ code, 0x85ebca6b) ^ (second >>> 13)
  }
  return [first >>> 0, second >>> 0]
}

/** What is found out of a request once for all rules: an address may have millions of letters. */
export interface RequestKeys {
  readonly hosts: ReadonlyArray<Key>
  readonly askers: ReadonlyArray<Key>
  /** Keys of the address, as pairs in one row. */
  readonly grams: Uint32Array
  readonly isForeign: boolean
  /** The address in small letters. */
  readonly small: string
}

/** The host and the domains above it. */
const domainKeys = (kind: KeyKind, host: string): ReadonlyArray<Key> => {
  const starts = [0, ...[...host.matchAll(/\./g)].map(({ index }) => index + 1)]
  return starts.map((start) => keyOf(kind, host, start))
}

const gramsOf = (text: string): Uint32Array => {
  const keys = new Uint32Array(2 * Math.max(0, text.length - GRAM + 1))
  for (let at = 0; 2 * at < keys.length; at++) [keys[2 * at], keys[2 * at + 1]] = keyOf("Gram", text, at, at + GRAM)
  return keys
}

export const keysOfRequest = ({ url, host, initiator }: RuledRequest): RequestKeys => {
  const small = url.toLowerCase()
  return {
    hosts: domainKeys("Host", host),
    askers: domainKeys("Asker", initiator),
    grams: gramsOf(small),
    isForeign: initiator === "" || siteOf(host) !== siteOf(initiator),
    small,
  }
}
