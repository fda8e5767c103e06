import type { Entry } from "../../kit/index.ts"
import { tabLabel } from "../../kit/index.ts"
import { fuzzyScore } from "./fuzzy-score.ts"

export type Ranked<Item> = { readonly item: Item; readonly score: number }

/** What has a score, the best first; equals stay in their order. */
export const rankByScore = <Item>(
  items: ReadonlyArray<Item>,
  scoreOf: (item: Item) => number | null,
): ReadonlyArray<Ranked<Item>> => {
  const ranked: Array<Ranked<Item>> = []
  for (const item of items) {
    const score = scoreOf(item)
    if (score !== null) ranked.push({ item, score })
  }
  return ranked.sort((a, b) => b.score - a.score)
}

export const bestScore = (...scores: ReadonlyArray<number | null>): number | null =>
  scores.reduce((best, score) => (best === null || (score !== null && score > best) ? score : best), null)

/** An address as people remember it. */
export const bareUrl = (url: string): string => url.replace(/^https?:\/\/(?:www\.)?/, "")

const searched = new WeakMap<object, readonly [label: string, address: string]>()

export const scoreEntry = (query: string, entry: Pick<Entry, "name" | "title" | "url">): number | null => {
  if (!searched.has(entry)) searched.set(entry, [tabLabel(entry), bareUrl(entry.url)])
  const [label, address] = searched.get(entry)!
  return bestScore(fuzzyScore(query, label), fuzzyScore(query, address))
}
