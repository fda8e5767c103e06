/** The count beside the query, for a search whose result is known. */
export const findCountText = (query: string, searched: boolean, matches: number, active: number): string => {
  if (query === "" || !searched) return ""
  if (matches === 0) return "No matches"
  if (active > 0) return `${active} of ${matches}`
  return matches === 1 ? "1 match" : `${matches} matches`
}
