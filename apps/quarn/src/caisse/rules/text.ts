/** "1 article", "2 articles": French counts 0 as one. */
export const counted = (count: number, one: string, many = `${one}s`): string => `${count} ${count <= 1 ? one : many}`

export const wordsOf = (name: string): Array<string> => name.split(/\s+/).filter((word) => word !== "")

/**
 * "Zoé Blanc" gives "ZB", and the single word "Alice" gives "AL". A missing or blank name gives
 * "?".
 */
export const initialsOf = (name: string | undefined): string => {
  const words = wordsOf(name ?? "")
  const [first, last] = [words[0], words.at(-1)]
  if (first === undefined || last === undefined) return "?"
  return (words.length === 1 ? first.slice(0, 2) : first.charAt(0) + last.charAt(0)).toUpperCase()
}

/**
 * With no word to take, the name comes back as it is: undefined gives "", two spaces stay two
 * spaces.
 */
export const firstNameOf = (name: string | undefined): string => wordsOf(name ?? "")[0] ?? String(name ?? "")
