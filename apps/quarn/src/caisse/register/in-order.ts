/** Runs what concerns the same thing one after the other, and everything else at once. */
export const makeInOrder = () => {
  const last = new Map<string, Promise<unknown>>()
  return async <Result>(about: string | undefined, run: () => Promise<Result>): Promise<Result> => {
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
