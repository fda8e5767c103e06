import type { TillEnvironment } from "../environment.ts"

type InOrder = <Result>(about: string | undefined, run: () => Promise<Result>) => Promise<Result>

/** Runs what concerns the same thing one after the other, and everything else at once. */
export const makeInOrder = (): InOrder => {
  const last = new Map<string, Promise<unknown>>()
  return async (about, run) => {
    if (about === undefined) return run()
    const before = last.get(about) ?? Promise.resolve()
    const now = before.then(run, run)
    last.set(about, now)
    try {
      return await now
    } finally {
      if (last.get(about) === now) last.delete(about)
    }
  }
}

/** The same among all tabs of the till, where the browser lets them wait for each other. */
export const makeInOrderOfTabs = ({ navigator }: TillEnvironment, prefix: string): InOrder => {
  const inOrder = makeInOrder()
  const { locks } = navigator
  if (locks === undefined) return inOrder
  return (about, run) =>
    inOrder(about, async () => {
      if (about === undefined) return run()
      let hasBegun = false
      const begin = () => {
        hasBegun = true
        return run()
      }
      try {
        return await locks.request(`${prefix}:${about}`, begin)
      } catch (error) {
        if (hasBegun) throw error
        // A page that may not store anything may not wait for others either.
        return run()
      }
    })
}
