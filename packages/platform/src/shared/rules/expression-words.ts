/** A quoted sign, a class of signs, a count, or any other sign. */
const TOKEN = /\\.|\[\^?\]?(?:\[:\^?\w+:\]|\\.|[^\]\\])*\]|\{\d+(?:,\d*)?\}|./gs
/** These may go on with what looks like plain text. */
const HARD = /\\[^\W_bBdDsSwW]/

/**
 * Texts in small letters, without all of which the expression fits nothing. A blocker has a thousand expressions, and this spares
 * all but a few of them the work of being compiled.
 */
export const wordsOf = (source: string): ReadonlyArray<string> => {
  if (HARD.test(source)) return []
  const words = [""]
  let depth = 0
  for (const token of source.match(TOKEN) ?? []) {
    const word = words.at(-1) ?? ""
    if (token === "(") depth++
    if (token === ")") depth--
    if (token === "|" && depth === 0) return []
    if (depth === 0 && /^(?:\\\W|\\_|[^\\[(){}^$.|?*+])$/.test(token))
      words[words.length - 1] = word + token.slice(-1).toLowerCase()
    else {
      // What may be missing is no part of the word before it.
      if (/^(?:[?*]|\{.)/.test(token)) words[words.length - 1] = word.slice(0, -1)
      words.push("")
    }
  }
  return words.filter(Boolean)
}
