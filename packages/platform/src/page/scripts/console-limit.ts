/**
 * Runs in the page's own world. Chromium carries every console line to the window, far more slowly than a page can write
 * them, and everything else waits behind them: so lines beyond a generous pace are left out.
 */
export const limitConsole = (): void => {
  const BURST = 1_000
  const LINES_PER_MS = 0.2
  const WRITERS =
    "log info warn error debug trace dir dirxml table group groupCollapsed groupEnd assert count countReset time timeEnd timeLog clear"
  const { apply } = Reflect
  const { now } = Date
  const { warn } = console
  const { preventDefault } = Event.prototype
  let allowance = BURST
  let countedAt = now()
  let hasWarned = false

  const mayWrite = (): boolean => {
    const time = now()
    if (time > countedAt) allowance += (time - countedAt) * LINES_PER_MS
    if (allowance > BURST) allowance = BURST
    countedAt = time
    if (allowance >= 1) return allowance-- > 0
    if (!hasWarned) warn("This page writes to the console too fast. Some of its lines are left out.")
    hasWarned = true
    return false
  }

  // An error that nobody catches is a line too.
  for (const type of ["error", "unhandledrejection"])
    addEventListener(type, (event) => mayWrite() || apply(preventDefault, event, []))

  const writers = console as unknown as Record<string, () => void>
  for (const name of WRITERS.split(" ")) {
    const write = (native: () => void, self: unknown, args: ReadonlyArray<unknown>) =>
      (name === "assert" && args[0]) || !mayWrite() ? undefined : apply(native, self, args)
    const native = writers[name]
    if (native) writers[name] = new Proxy(native, { __proto__: null, apply: write } as ProxyHandler<() => void>)
  }
}
