interface MovedRow {
  readonly id: string
  readonly from: number
  readonly to: number
}

/** The fewest rows whose moves make one order of the other. Rows that only one of them has are left out. */
export const movedRows = (before: ReadonlyArray<string>, after: ReadonlyArray<string>): ReadonlyArray<MovedRow> => {
  const places = new Map(before.map((id, at) => [id, at]))
  const rows = after.flatMap((id, to) => {
    const from = places.get(id)
    return from === undefined ? [] : [{ id, from, to }]
  })
  if (rows.every((row, at) => at === 0 || row.from > (rows[at - 1]?.from ?? -1))) return []
  // The longest run of rows that kept their order stays, and all others moved.
  const ends: Array<number> = []
  const previous = rows.map(({ from }, at) => {
    const length = ends.findIndex((end) => (rows[end]?.from ?? 0) > from)
    const place = length === -1 ? ends.length : length
    ends[place] = at
    return ends[place - 1]
  })
  const kept = new Set<number>()
  for (let at = ends.at(-1); at !== undefined; at = previous[at]) kept.add(at)
  return rows.filter((_, at) => !kept.has(at))
}
