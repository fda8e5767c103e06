type Fields = Readonly<Record<string, unknown>>

/** Whether two records hold the same values, one level deep. */
export const sameFields = (one: object, other: object): boolean =>
  holds(one, other as Fields) && holds(other, one as Fields)

// Runs for every row on every state, so it builds no lists.
const holds = (fields: object, other: Fields): boolean => {
  for (const name in fields) {
    if (!(name in other) || !Object.is((fields as Fields)[name], other[name])) return false
  }
  return true
}
