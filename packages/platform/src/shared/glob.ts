/** How many letters of the text a sign stands for at that place. Nothing when it doesn't fit there. */
type Reading = (sign: string, text: string, place: number) => number | undefined

const readPlain: Reading = (sign, text, place) => (sign === text[place] ? 1 : undefined)

/** No honest pattern is as long between two stars, and a longer one that nearly fits everywhere would take hours. */
const MOST_TRIES = 100

/** Each `Reading` takes these as they are. */
const PLAIN = new RegExp(`[^*?^]{0,${MOST_TRIES}}`, "y")

const plainAt = (pattern: string, at: number): string => {
  PLAIN.lastIndex = at
  return PLAIN.exec(pattern)?.[0] ?? ""
}

/**
 * Whether the pattern, in which `*` stands for any text, describes the whole text from there on. Both come from others, and as a
 * regular expression a few `*` can take years. Here only what follows the last one is ever tried again, and where that can't
 * begin is skipped: a text may have millions of letters.
 */
export const fits = (pattern: string, text: string, read = readPlain, from = 0): boolean => {
  let [at, place, afterStar, tried, plain] = [0, from, 0, 0, ""]
  for (let left = MOST_TRIES * (text.length + pattern.length + 1); left > 0; left--) {
    const sign = pattern[at]
    const length = sign === undefined || sign === "*" ? undefined : read(sign, text, place)
    if (length !== undefined) {
      at++
      place += length
      continue
    }
    if (sign === "*") {
      afterStar = at + 1
      tried = place
      if (afterStar === pattern.length) return true
      plain = plainAt(pattern, afterStar)
    } else if (sign === undefined && place === text.length) return true
    else if (afterStar === 0 || tried === text.length) return false
    else tried++
    tried = text.indexOf(plain, tried)
    if (tried < 0) return false
    at = afterStar + plain.length
    place = tried + plain.length
  }
  return false
}

/** `*` stands for any text and `?` for any sign. */
export const matchesGlob = (glob: string, text: string): boolean =>
  fits(glob, text, (sign, _, place) => (place < text.length && (sign === "?" || sign === text[place]) ? 1 : undefined))

/** In any letter case. */
export const matchesOne = (globs: ReadonlyArray<string>, text: string): boolean =>
  globs.some((glob) => matchesGlob(glob.toLowerCase(), text.toLowerCase()))
