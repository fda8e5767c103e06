/** Text that may leave a page without addresses, and without whatever looks like a key. */
export const masked = (text: string): string =>
  text
    .replace(/[\w.+-]+@[\w-]+(?:\.[\w-]+)*\.[a-z]+/gi, "[e-mail]")
    .replace(/https?:\/\/\S+/gi, "[lien]")
    .replace(/[\w-]{32,}/g, "[masqué]")

/** The start of a text without the word at the cut, half of which would not be recognised and masked. */
export const cutBetweenWords = (text: string, longest: number): string => {
  if (text.length <= longest) return text
  let end = longest
  while (end > 0 && !/\s/.test(text.charAt(end))) end--
  return text.slice(0, end)
}
