import { command } from "@ferrune/interface/runtime"

const FIRST_WAIT_MS = 450
const LONGEST_WATCH_MS = 4000
const STEADY_GAPS = 6
/** What counts as steady on a display of 60 pictures a second. */
const SMOOTH_GAP_MS = 25

const pause = (milliseconds: number, signal: AbortSignal) =>
  new Promise<void>((resolve) => {
    const timer = setTimeout(resolve, milliseconds)
    signal.addEventListener("abort", () => clearTimeout(timer))
  })

/** Counts gaps between pictures that are no longer than the display's own pace allows. */
export const makeSteadiness = () => {
  let last: number | undefined
  let shortest = Number.POSITIVE_INFINITY
  let steady = 0
  /** Whether the window has come to rest with the picture of this moment. */
  return (time: number): boolean => {
    const gap = last === undefined ? undefined : time - last
    last = time
    if (gap === undefined) return false
    shortest = Math.min(shortest, gap)
    steady = gap <= Math.max(SMOOTH_GAP_MS, 1.5 * shortest) ? steady + 1 : 0
    return steady === STEADY_GAPS
  }
}

const steadyPictures = (signal: AbortSignal) =>
  new Promise<void>((resolve) => {
    const isSteady = makeSteadiness()
    let pending = 0
    const watch = (time: number) => {
      if (isSteady(time)) resolve()
      else pending = requestAnimationFrame(watch)
    }
    pending = requestAnimationFrame(watch)
    signal.addEventListener("abort", () => cancelAnimationFrame(pending))
  })

/** A window that has just opened stutters; the scene waits until it runs evenly, or for as long as that may take. */
export const WaitForWindow = command("intro/WaitForWindow", {
  mode: "replace",
  run: async (_: {}, signal) => {
    await pause(FIRST_WAIT_MS, signal)
    const watching = new AbortController()
    await Promise.race([
      steadyPictures(AbortSignal.any([signal, watching.signal])),
      pause(LONGEST_WATCH_MS, AbortSignal.any([signal, watching.signal])),
    ])
    watching.abort()
  },
})
