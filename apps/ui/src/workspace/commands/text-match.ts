const STOP_WORDS = new Set(
  "open find show create a the this my to ouvrir voir le la un une les ce cette du des mes mon pour creer chercher".split(
    " ",
  ),
)

/** Small letters and digits without accents, in words with one blank between. */
export const normalizeText = (text: string): string =>
  text
    .normalize("NFD")
    .replace(/\p{M}/gu, "")
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, " ")
    .trim()

const wordsOf = (query: string): ReadonlyArray<string> =>
  normalizeText(query)
    .split(" ")
    .filter((word) => word !== "" && !STOP_WORDS.has(word))

/** Whether every word that says something is somewhere in the text. */
export const matchesQuery = (query: string, text: string): boolean => {
  const normal = normalizeText(text)
  return wordsOf(query).every((word) => normal.includes(word))
}

/** The workspace's name in a query that asks for one, or the empty text. */
export const workspaceQuery = (query: string): string => {
  const name = query
    .trim()
    .replace(/^(?:open|ouvrir|chercher|find)\s+/i, "")
    .replace(/\b(?:administration|admin|wordpress|wp|espace|workspace|site)\b/gi, "")
    .replace(/\s+/g, " ")
    .trim()
  return name.length > 1 && name !== query.trim() ? name : ""
}
