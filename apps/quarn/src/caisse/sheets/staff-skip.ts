import type { TillEnvironment } from "../environment.ts"

const KEY = "pos-staff-skip"
const SKIP_MS = 8 * 60 * 60 * 1000

type Storage = Pick<TillEnvironment, "sessionStorage">

/** Whether the user chose to go on without signing in, within one working day. */
export const staffSkipped = ({ sessionStorage }: Storage): boolean => {
  try {
    const at = Number(sessionStorage.getItem(KEY))
    return at > 0 && Date.now() - at < SKIP_MS
  } catch {
    return false
  }
}

export const recordStaffSkip = ({ sessionStorage }: Storage): void => {
  try {
    sessionStorage.setItem(KEY, String(Date.now()))
  } catch {
    // Then the question comes again at the next start.
  }
}
