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

/** Under what rules a request may be found, the same for every index. */
export interface RequestKeys {
  readonly hosts: ReadonlyArray<Key>
  readonly others: ReadonlyArray<Key>
  readonly isForeign: boolean
}

/** The host and the domains above it. */
const domainKeys = (kind: KeyKind, host: string): ReadonlyArray<Key> => {
  const starts = [0, ...[...host.matchAll(/\./g)].map(({ index }) => index + 1)]
  return starts.map((start) => keyOf(kind, host, start))
}

export const keysOfRequest = ({ url, host, initiator }: RuledRequest): RequestKeys => {
  const text = url.toLowerCase()
  const grams = Array.from({ length: Math.max(0, text.length - GRAM + 1) }, (_, at) =>
    keyOf("Gram", text, at, at + GRAM),
  )
  return {
    hosts: domainKeys("Host", host),
    others: [...domainKeys("Asker", initiator), ...grams],
    isForeign: initiator === "" || siteOf(host) !== siteOf(initiator),
  }
}
