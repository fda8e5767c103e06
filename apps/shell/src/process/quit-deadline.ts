import { noteRun } from "./run-log.ts"

const QUIT_DEADLINE_MS = 5000

let armed = false

/** Ends the process some time from now, whatever still holds it. True for the first call alone. */
export const startQuitDeadline = (): boolean => {
  if (armed) return false
  armed = true
  setTimeout(() => {
    noteRun("was held too long as it quit")
    process.exit(0)
  }, QUIT_DEADLINE_MS)
  return true
}
