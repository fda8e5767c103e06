/** What the text of a regular expression tells before it is compiled, which takes long. */

/** A quoted sign, a class of signs, a count, or any other sign. */
const TOKEN = /\\.|\[\^?\]?(?:\[:\^?\w+:\]|\\.|[^\]\\])*\]|\{\d+(?:,\d*)?\}|./gs
/** These may go on with what looks like plain text. */
const HARD = /\\[^\W_bBdDsSwW]/

/** No rule may have as long an expression. */
const MOST_LETTERS = 2000

/**
 * Texts in small letters, without all of which the expression fits nothing. A blocker has a thousand expressions, and this spares
 * all but a few of them the compiling.
 */
export const wordsOf = (source: string): ReadonlyArray<string> => {
  if (source.length > MOST_LETTERS || HARD.test(source)) return []
  const words = [""]
  let depth = 0
  for (const token of source.match(TOKEN) ?? []) {
    const last = words.length - 1
    if (token === "(") depth++
    if (token === ")") depth--
    if (token === "|" && depth === 0) return []
    if (depth === 0 && /^(?:\\[\W_]|[^\\[(){}^$.|?*+])$/.test(token)) words[last] += token.slice(-1).toLowerCase()
    else {
      // What may be missing is no part of the word before it.
      if (/^(?:[?*]|\{.)/.test(token)) words[last] = (words[last] ?? "").slice(0, -1)
      words.push("")
    }
  }
  return words.filter(Boolean)
}

/** About how many signs it has once every count is written out. */
export const lengthOf = (source: string): number => {
  if (source.length > MOST_LETTERS) return source.length
  const groups = [0]
  let last = 0
  for (const token of source.match(TOKEN) ?? []) {
    const count = /^\{(\d+),?(\d*)\}$/.exec(token)
    if (token === "(") groups.push(0)
    else {
      if (token === ")" && groups.length > 1) last = groups.pop() ?? 0
      else last = count ? last * (Math.max(Number(count[1]), Number(count[2])) - 1) : 1
      groups.push((groups.pop() ?? 0) + last)
    }
  }
  return groups.reduce((sum, length) => sum + length)
}
