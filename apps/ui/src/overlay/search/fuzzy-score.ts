const CHARACTER = 1
const WORD_START = 8
const ADJACENT = 9
const PREFIX = 12
const LEAST_PER_CHARACTER = 3
/** Per character of the text, so that of two equal matches the shorter text wins. */
const LENGTH_PENALTY = 0.001

type Text = {
  readonly characters: ReadonlyArray<number>
  /** What a match of each character is worth. */
  readonly weights: ReadonlyArray<number>
  readonly compact: string
}
type Needle = { readonly query: string; readonly characters: ReadonlyArray<number>; readonly compact: string }

const WORD_CHARACTER = /[\p{L}\p{N}]/u
const UPPER_CASE = /\p{Lu}/u
const LOWER_CASE = /\p{Ll}/u

const codePoint = (character: string): number => character.toLowerCase().codePointAt(0) ?? 0
const compacted = (text: string): string => text.toLowerCase().replace(/\s+/g, "")

const startsWord = (character: string, before: string | undefined): boolean =>
  before === undefined || !WORD_CHARACTER.test(before) || (UPPER_CASE.test(character) && LOWER_CASE.test(before))

const readText = (text: string): Text => {
  const characters = [...text]
  return {
    characters: characters.map(codePoint),
    weights: characters.map((character, at) =>
      startsWord(character, characters[at - 1]) ? CHARACTER + WORD_START : CHARACTER,
    ),
    compact: compacted(text),
  }
}

const TEXT_CACHE_LIMIT = 8192
const texts = new Map<string, Text>()

const textOf = (text: string): Text => {
  const known = texts.get(text)
  if (known !== undefined) return known
  if (texts.size >= TEXT_CACHE_LIMIT) texts.clear()
  const read = readText(text)
  texts.set(text, read)
  return read
}

// One query is scored against thousands of texts in a row.
let needle: Needle = { query: "", characters: [], compact: "" }

const needleOf = (query: string): Needle => {
  if (needle.query !== query) {
    const compact = compacted(query)
    needle = { query, compact, characters: [...compact].map(codePoint) }
  }
  return needle
}

const isSubsequence = (wanted: ReadonlyArray<number>, characters: ReadonlyArray<number>): boolean => {
  let found = 0
  for (let at = 0; at < characters.length && found < wanted.length; at += 1) {
    if (characters[at] === wanted[found]) found += 1
  }
  return found === wanted.length
}

let row = new Float64Array(256)
let above = new Float64Array(256)

const makeRoom = (length: number): void => {
  if (row.length >= length) return
  row = new Float64Array(length * 2)
  above = new Float64Array(length * 2)
}

/** The best way to find the characters in order. A row holds what the needle so far is worth when it ends there. */
const bestMatch = (wanted: ReadonlyArray<number>, { characters, weights }: Text): number => {
  makeRoom(characters.length)
  let best = Number.NEGATIVE_INFINITY
  for (let nth = 0; nth < wanted.length; nth += 1) {
    const last = above
    above = row
    row = last
    let apart = Number.NEGATIVE_INFINITY
    best = Number.NEGATIVE_INFINITY
    for (let at = 0; at < characters.length; at += 1) {
      if (at > 1) apart = Math.max(apart, above[at - 2]!)
      const adjacent = at > 0 ? above[at - 1]! + ADJACENT : Number.NEGATIVE_INFINITY
      const earlier = nth === 0 ? 0 : Math.max(apart, adjacent)
      const score = characters[at] === wanted[nth] ? weights[at]! + earlier : Number.NEGATIVE_INFINITY
      row[at] = score
      if (score > best) best = score
    }
  }
  return best
}

/** How well a query matches a text by its characters in order, or null when it doesn't. */
export const fuzzyScore = (query: string, text: string): number | null => {
  const { characters: wanted, compact } = needleOf(query)
  if (wanted.length === 0) return 0
  const read = textOf(text)
  if (!isSubsequence(wanted, read.characters)) return null
  const best = bestMatch(wanted, read)
  if (best < LEAST_PER_CHARACTER * wanted.length) return null
  return best + (read.compact.startsWith(compact) ? PREFIX : 0) - read.characters.length * LENGTH_PENALTY
}
