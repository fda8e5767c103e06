/*
 * Holds, for each partition and each extension in it, the compiled rule sets and the addresses
 * that the extension may act on, and lets the main process change both. The text of a set first
 * gathers under a key of partition, extension and set; `rules.use` then takes it away, compiles it
 * and puts the index in place. `rules.reach` leaves the sets alone, so it may come before or after
 * them.
 */
import { isOpenTo } from "../../shared/address-pattern.ts"
import type { RulesOwner, RulesReach } from "../../shared/rules/applied-rule.ts"
import type { ExtensionRules } from "../../shared/rules/judge.ts"
import type { RuledRequest } from "../../shared/rules/rule.ts"
import { type CompiledRules, RuleIndex } from "../../shared/rules/rule-index.ts"
import { knowsExpressions, useExpressions } from "../../shared/rules/rule-test.ts"
import { element } from "../boxes/modal.ts"
import { register } from "../registry.ts"
import { isDocument } from "./askers.ts"

interface SetName extends RulesOwner {
  readonly set: string
}

interface Owned extends ExtensionRules {
  readonly sets: Map<string, RuleIndex>
  sites: ReadonlyArray<string>
  needsSites: boolean
  called: ReadonlyMap<number, string>
  visited: ReadonlyArray<string>
  alias: string
}

type Engine = typeof import("../../shared/expressions.ts")

const partitions = new Map<string, Map<string, Owned>>()
const withHeaders = new Set<string>()
let onHeaders: (partition: string) => void = () => {}

export const rulesFor = (partition: string): ReadonlyMap<string, Owned> => partitions.get(partition) ?? new Map()

/** Whether an extension may add something to the document there. */
export const isVisited = (partition: string, url: string): boolean =>
  rulesFor(partition)
    .values()
    .some(({ visited }) => isOpenTo(visited, url))

/** Until a rule needs them, the headers of requests stay where they are. */
export const needsHeaders = (partition: string): boolean => withHeaders.has(partition)

/**
 * There is room for one listener: a later one replaces it, and isn't told of partitions noted
 * before.
 */
export const whenHeadersNeeded = (run: (partition: string) => void): void => {
  onHeaders = run
}

const makeOwned = (): Owned => {
  const reaches = (url: string, page: number) =>
    isOpenTo(owned.sites, url) || url.startsWith(`${owned.called.get(page)}/`)
  const owned: Owned = {
    sets: new Map(),
    sites: [],
    needsSites: true,
    called: new Map(),
    visited: [],
    alias: "",
    // A document needs reach over its own address only. Anything else needs it over the asker and
    // each doubt too, so a single one out of reach makes this false; an empty asker is passed
    // over.
    mayChange: ({ url, type, asker = "", doubts = [], page }: RuledRequest) =>
      reaches(url, page) && (isDocument(type) || [asker, ...doubts].every((one) => one === "" || reaches(one, page))),
  }
  return owned
}

const ownedBy = ({ partition, extension }: RulesOwner): Owned => {
  const extensions = partitions.get(partition) ?? new Map<string, Owned>()
  const owned = extensions.get(extension) ?? makeOwned()
  partitions.set(partition, extensions.set(extension, owned))
  return owned
}

/**
 * The decoded bytes must come in whole groups of four, or the constructor throws: 8 bytes give 2
 * numbers, in the machine's byte order.
 */
const numbersIn = (text: string): Uint32Array => new Uint32Array(Uint8Array.fromBase64(text).buffer)

const rulesIn = (text: string): CompiledRules => {
  const { places, table, ...rules } = JSON.parse(text) as CompiledRules & { places: string; table: string }
  return { ...rules, places: numbersIn(places), table: numbersIn(table) }
}

/** Rules come in a file, or in pieces, so that the window never stands still. They count once all are there. */
const coming = new Map<string, Array<string | HTMLInputElement>>()
const keyOf = ({ partition, extension, set }: SetName): string => `${partition} ${extension} ${set}`

export const functions = register({
  "rules.reach": ({ sites, needsSites, called, visited, alias, ...owner }: RulesReach) => {
    const owned = ownedBy(owner)
    owned.needsSites = needsSites
    owned.called = new Map(called)
    owned.sites = sites
    owned.visited = visited
    owned.alias = alias
  },
  "rules.add": ({ piece, ...name }: SetName & { piece: string }) => {
    const pieces = coming.get(keyOf(name)) ?? []
    coming.set(keyOf(name), pieces)
    pieces.push(piece)
  },
  /** Gives what the main process puts the file in. */
  "rules.carrier": (name: SetName): HTMLInputElement => {
    const carrier = element("input", { type: "file" })
    coming.set(keyOf(name), [carrier])
    return carrier
  },
  /** Comes once a rule has an expression. */
  "rules.learn": ({ makeExpression }: Engine) => useExpressions(makeExpression),
  /** Those that came, or none any more. Tells whether they wait for `rules.learn`. */
  "rules.use": async (name: SetName) => {
    const { partition, set } = name
    const parts = coming.get(keyOf(name))?.map((part) => (typeof part === "string" ? part : (part.files?.[0] ?? "")))
    // Taken away before the wait, so that pieces which come meanwhile start a new list. The index
    // in use stays until the new one is compiled, even if parsing throws.
    coming.delete(keyOf(name))
    const index = parts && new RuleIndex(rulesIn(await new Blob(parts).text()))
    const { sets } = ownedBy(name)
    if (index === undefined) sets.delete(set)
    else sets.set(set, index)
    // Told once for a partition, which stays noted even when the set with such rules goes.
    if (index?.hasHeaders && !withHeaders.has(partition)) {
      withHeaders.add(partition)
      onHeaders(partition)
    }
    return index?.hasExpressions === true && !knowsExpressions()
  },
})
