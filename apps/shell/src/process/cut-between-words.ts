/** Two characters that may stand in one address or key. */
const TOGETHER = /^[\w.+@-]{2}$/

/** The start of a text without an address or key at the cut, half of which would not be recognised and masked. */
export const cutBetweenWords = (text: string, longest: number): string => {
  if (text.length <= longest) return text
  let end = longest
  while (end > 0 && TOGETHER.test(text.slice(end - 1, end + 1))) end--
  return text.slice(0, end || longest)
}
