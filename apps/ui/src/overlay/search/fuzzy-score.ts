const CHARACTER = 1
const WORD_START = 8
const ADJACENT = 9
const PREFIX = 12
const LEAST_PER_CHARACTER = 3
/** Per character of the text, so that of two equal matches the shorter text wins. */
const LENGTH_PENALTY = 0.001

/** A text as it is searched. */
export type Text = {
  readonly written: string
  /** In lower case, with every character in its place. */
  readonly lower: string
  readonly compact: string
  /** In characters, of which some take two places. */
  readonly length: number
  /** How often lower case turns to upper in it. */
  readonly humps: number
}
type Needle = {
  readonly query: string
  readonly characters: ReadonlyArray<string>
  readonly compact: string
  /** The most that it can be worth in a text without humps. */
  readonly most: number
}

// After what is no letter or digit, or where lower case turns to upper.
const WORD_START_AT = /(?<![\p{L}\p{N}])|(?<=\p{Ll})(?=\p{Lu})/uy

const lowered = (text: string): string => text.replaceAll("İ", "i").toLowerCase().replaceAll("ς", "σ")
const compacted = (lower: string): string => lower.replace(/\s+/g, "")

const isSmallLatin = (code: number): boolean => code >= 0x61 && code <= 0x7a

const weightAt = ({ written }: Text, at: number): number => {
  if (at === 0) return CHARACTER + WORD_START
  // By far the commonest case, and much quicker to tell.
  if (isSmallLatin(written.charCodeAt(at - 1)) && isSmallLatin(written.charCodeAt(at))) return CHARACTER
  WORD_START_AT.lastIndex = at
  return WORD_START_AT.test(written) ? CHARACTER + WORD_START : CHARACTER
}

const count = (text: string, pattern: RegExp): number => text.match(pattern)?.length ?? 0

const TEXT_CACHE_LIMIT = 8192
const texts = new Map<string, Text>()

export const textOf = (written: string): Text => {
  const known = texts.get(written)
  if (known !== undefined) return known
  if (texts.size >= TEXT_CACHE_LIMIT) texts.clear()
  const lower = lowered(written)
  const length = written.length - count(written, /[\u{10000}-\u{10ffff}]/gu)
  const read = { written, lower, compact: compacted(lower), length, humps: count(written, /\p{Lu}(?<=\p{Ll}.)/gu) }
  texts.set(written, read)
  return read
}

/** At best it starts a word and goes on without a gap. Further words then start only after its signs, or at humps. */
const mostOf = (characters: ReadonlyArray<string>): number => {
  const signs = count(characters.slice(0, -1).join(""), /[^\p{L}\p{N}]/gu)
  return characters.length * (CHARACTER + ADJACENT) - ADJACENT + (1 + signs) * WORD_START
}

// One query is scored against thousands of texts in a row.
let needle: Needle = { query: "", characters: [], compact: "", most: 0 }

const needleOf = (query: string): Needle => {
  if (needle.query !== query) {
    const compact = compacted(lowered(query))
    const characters = [...compact]
    needle = { query, compact, characters, most: mostOf(characters) }
  }
  return needle
}

const isSubsequence = (wanted: ReadonlyArray<string>, lower: string): boolean => {
  let from = 0
  for (const character of wanted) {
    from = lower.indexOf(character, from) + 1
    if (from === 0) return false
  }
  return true
}

/** The places where the needle so far can end, in order, and what it is worth there. */
type Row = { readonly ends: Array<number>; readonly scores: Array<number>; length: number }
const rows: readonly [Row, Row] = [
  { ends: [], scores: [], length: 0 },
  { ends: [], scores: [], length: 0 },
]

/** Fills a row for one more character of the needle, and gives its best score. */
const extend = (above: Row | undefined, row: Row, character: string, text: Text): number => {
  // Only places behind the first end of the row above are looked at, and each of them can be reached.
  const from = above?.ends[0] ?? 0
  let best = 0
  let apart = 0
  let passed = 0
  row.length = 0
  for (let at = text.lower.indexOf(character, from); at !== -1; at = text.lower.indexOf(character, at + 1)) {
    let earlier = apart
    if (above !== undefined) {
      while (passed < above.length && above.ends[passed]! < at) apart = Math.max(apart, above.scores[passed++]!)
      const isAdjacent = passed < above.length && above.ends[passed] === at
      earlier = isAdjacent ? Math.max(apart, above.scores[passed]! + ADJACENT) : apart
    }
    const score = earlier + weightAt(text, at)
    row.ends[row.length] = at + character.length
    row.scores[row.length++] = score
    best = Math.max(best, score)
  }
  return best
}

/** The best way to find the characters in order. */
const bestMatch = (wanted: ReadonlyArray<string>, text: Text): number => {
  let best = 0
  for (let nth = 0; nth < wanted.length; nth += 1)
    best = extend(nth === 0 ? undefined : rows[(nth + 1) % 2], rows[nth % 2]!, wanted[nth]!, text)
  return best
}

/** Like `fuzzyScore`, but a text that plainly can't score above `toBeat` may count as no match. */
export const scoreText = (query: string, text: Text, toBeat: number): number | null => {
  const { characters: wanted, compact, most } = needleOf(query)
  if (wanted.length === 0) return 0
  const prefix = text.compact.startsWith(compact) ? PREFIX : 0
  const penalty = text.length * LENGTH_PENALTY
  if (most + text.humps * WORD_START + prefix - penalty <= toBeat || !isSubsequence(wanted, text.lower)) return null
  const best = bestMatch(wanted, text)
  return best < LEAST_PER_CHARACTER * wanted.length ? null : best + prefix - penalty
}

/** How well a query matches a text by its characters in order, or null when it doesn't. */
export const fuzzyScore = (query: string, text: string): number | null =>
  scoreText(query, textOf(text), Number.NEGATIVE_INFINITY)
