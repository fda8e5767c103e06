/** How many letters of the text a sign stands for at that place. Nothing when it doesn't fit there. */
type Reading = (sign: string, text: string, place: number) => number | undefined

const readPlain: Reading = (sign, text, place) => (sign === text[place] ? 1 : undefined)

/** No honest pattern is as long between two stars, and a longer one that nearly fits everywhere would take hours. */
const MOST_TRIES = 100

/**
 * Whether the pattern, in which `*` stands for any text, describes the whole text. Both come from others, and as a regular
 * expression a few `*` can take years. Here only what follows the last one is ever tried again.
 */
export const fits = (pattern: string, text: string, read = readPlain): boolean => {
  let [at, place, afterStar, tried] = [0, 0, 0, 0]
  for (let left = MOST_TRIES * (text.length + pattern.length + 1); left > 0; left--) {
    const sign = pattern[at]
    if (sign === "*") {
      afterStar = ++at
      tried = place
      if (at === pattern.length) return true
      continue
    }
    if (sign === undefined && place === text.length) return true
    const length = sign === undefined ? undefined : read(sign, text, place)
    if (length !== undefined) {
      at++
      place += length
    } else {
      if (afterStar === 0 || tried === text.length) return false
      at = afterStar
      place = ++tried
    }
  }
  return false
}

/** `*` stands for any text and `?` for any sign. */
export const matchesGlob = (glob: string, text: string): boolean =>
  fits(glob, text, (sign, _, place) => (place < text.length && (sign === "?" || sign === text[place]) ? 1 : undefined))

/** In any letter case. */
export const matchesOne = (globs: ReadonlyArray<string>, text: string): boolean =>
  globs.some((glob) => matchesGlob(glob.toLowerCase(), text.toLowerCase()))
