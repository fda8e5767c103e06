/** Timers that wait so long belong to jobs that a test can't wait for. */
const LONG_MS = 30_000

/** Lets this process skip time: its wall clock jumps, and the long waits that are over by then end at once. */
export const makeTimeSkippable = (): ((milliseconds: number) => void) => {
  const { now } = Date
  const { setTimeout, clearTimeout } = globalThis
  const waits = new Map<unknown, { readonly due: number; readonly end: () => void }>()
  let skipped = 0

  const startTimer = (run: (...values: Array<unknown>) => void, delay = 0, ...values: Array<unknown>) => {
    if (delay < LONG_MS) return setTimeout(run, delay, ...values)
    const end = () => {
      stopTimer(timer)
      run(...values)
    }
    const timer = setTimeout(end, delay)
    waits.set(timer, { due: Date.now() + delay, end })
    return timer
  }
  const stopTimer = (timer: NodeJS.Timeout) => {
    waits.delete(timer)
    clearTimeout(timer)
  }
  Date.now = () => now() + skipped
  Object.assign(globalThis, { setTimeout: startTimer, clearTimeout: stopTimer })

  return (milliseconds) => {
    skipped += milliseconds
    for (const { due, end } of [...waits.values()]) if (due <= Date.now()) end()
  }
}
