/** A name as it is kept: trimmed, and cut to `max` UTF-16 units without splitting the last character. */
export const cutName = (text: string, max: number): string =>
  text
    .trim()
    .slice(0, max)
    .replace(/[\uD800-\uDBFF]$/, "")
