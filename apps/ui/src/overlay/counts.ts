/**
 * Writes counts and lists as English text for labels. The locale is fixed, so 1204 reads "1,204"
 * whatever language the system uses.
 */
const english = new Intl.NumberFormat("en-US")

export const formatCount = (count: number): string => english.format(count)

/** 1 tab, 1,204 tabs. */
export const countLabel = (count: number, singular: string, plural: string): string =>
  `${formatCount(count)} ${count === 1 ? singular : plural}`

/** a, b and c. */
export const joinList = (phrases: ReadonlyArray<string>, lastJoiner: string): string =>
  [phrases.slice(0, -1).join(", "), ...phrases.slice(-1)].filter((part) => part !== "").join(lastJoiner)
