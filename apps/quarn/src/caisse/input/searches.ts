import type { OpenSheet } from "../records/sheets.ts"
import type { Till } from "../till.ts"

interface Planned {
  number: number
  timer: unknown
}

const planned = new WeakMap<OpenSheet, Planned>()

/** Whether the answer that just came is still the one to show. */
export type IsCurrent = () => boolean

/**
 * Runs a sheet's search once the typing pauses. Each new search outdates those before it, whose answers may come late,
 * and so does closing the sheet.
 */
export const searchSoon = (
  till: Till,
  sheet: OpenSheet,
  millis: number,
  run: (isCurrent: IsCurrent) => unknown,
): void => {
  const { setTimeout, clearTimeout } = till.environment
  const known = planned.get(sheet) ?? { number: 0, timer: undefined }
  planned.set(sheet, known)
  clearTimeout(known.timer)
  known.number += 1
  const { number } = known
  const isCurrent = () => till.state.sheet === sheet && known.number === number
  if (millis === 0) run(isCurrent)
  else {
    known.timer = setTimeout(() => {
      if (isCurrent()) run(isCurrent)
    }, millis)
  }
}
