/*
 * Ranks items by how well a query matches them, in two ways that must agree. `rankByScore` scores
 * everything and sorts, while `bestEntries` keeps a short sorted list and hands its lowest score
 * to `scoreEntry`, which passes it on to `scoreText` so that hopeless texts are dropped early. An
 * entry counts by the better of its label and its bare address.
 */
import type { Entry } from "@ferrune/interface/kit"
import { tabLabel } from "@ferrune/interface/kit"
import { scoreText, type Text, textOf } from "./fuzzy-score.ts"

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

type Searched = Pick<Entry, "name" | "title" | "url">

/**
 * Keyed by the entry object itself, so an entry changed in place would still be matched by its old
 * texts.
 */
const searched = new WeakMap<Searched, { readonly label: Text; readonly address: Text }>()

export const scoreEntry = (query: string, entry: Searched, toBeat = Number.NEGATIVE_INFINITY): number | null => {
  const texts = searched.get(entry) ?? read(entry)
  const label = scoreText(query, texts.label, toBeat)
  // The address matters only if it beats the label too, so a label worth 18 raises the bar to 18.
  const address = scoreText(query, texts.address, Math.max(toBeat, label ?? toBeat))
  return label === null || (address !== null && address > label) ? address : label
}

const read = (entry: Searched) => {
  const texts = { label: textOf(tabLabel(entry)), address: textOf(bareUrl(entry.url)) }
  searched.set(entry, texts)
  return texts
}

/** The first few of what `rankByScore` makes of `scoreEntry`, for which most entries need no exact score. */
export const bestEntries = <Item extends Searched>(
  query: string,
  entries: ReadonlyArray<Item>,
  most: number,
): ReadonlyArray<Ranked<Item>> => {
  const best: Array<Ranked<Item>> = []
  let toBeat = Number.NEGATIVE_INFINITY
  for (const item of entries) {
    const score = scoreEntry(query, item, toBeat)
    // `scoreText` may also give a score at or below `toBeat` instead of null. An equal one is
    // dropped, since the earlier entry goes first.
    if (score === null || score <= toBeat) continue
    let place = best.length
    // Stops behind equals, which keeps them in their order: 9 put into 12, 9, 5 lands third.
    while (place > 0 && best[place - 1]!.score < score) place -= 1
    best.splice(place, 0, { item, score })
    if (best.length > most) best.pop()
    if (best.length === most) toBeat = best[most - 1]!.score
  }
  return best
}
