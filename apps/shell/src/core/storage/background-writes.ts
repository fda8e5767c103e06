import { Effect } from "effect"
import type { RunFork } from "../../process/run-fork.ts"
import type { Storage } from "./storage.ts"

export const makeBackgroundWrites = (storage: Storage["Service"], runFork: RunFork) => {
  const unsaved = new Map<string, string>()
  return {
    /** A save that the caller doesn't wait for; its failure is only logged. */
    write: (path: string, text: string): void => {
      unsaved.set(path, text)
      runFork(
        Effect.map(storage.save(path, text), (saved) => {
          if (saved && unsaved.get(path) === text) unsaved.delete(path)
        }),
      )
    },
    /** Saves what `write` has not put in place, or could not, before it returns. */
    flushWrites: (): void => {
      for (const [path, text] of unsaved) if (storage.saveNow(path, text)) unsaved.delete(path)
    },
  }
}
