import { Effect, Semaphore } from "effect"
import { makeTimer } from "../../process/timer.ts"
import type { Storage } from "./storage.ts"

const COSMETIC_DELAY_MS = 10_000
const LONGEST_RETRY_MS = 30_000

export interface SessionWriterOptions {
  readonly storage: Pick<Storage["Service"], "save" | "saveNow">
  readonly file: string
  /** The file's whole text as it should be now. */
  readonly read: () => string
  readonly enabled: () => boolean
  readonly delayMs?: number
}

export interface SessionWriter {
  readonly pending: () => boolean
  /** Tells what was read from the file, so that the same is not written back. */
  readonly restored: (text: string) => void
  readonly changed: (cosmetic?: boolean) => void
  readonly save: Effect.Effect<boolean>
  /** Writes even what is there already; answers whether it is in place. */
  readonly checkpoint: Effect.Effect<boolean>
  /** A checkpoint that leaves nothing of the earlier content in the backup either. */
  readonly erase: Effect.Effect<boolean>
  readonly flush: () => void
}

/** Keeps one file in step with a part of the model that changes often. */
export const makeSessionWriter = Effect.fnUntraced(function* (options: SessionWriterOptions) {
  const { storage, file, read, enabled, delayMs = 1000 } = options
  const regular = yield* makeTimer
  const cosmetic = yield* makeTimer
  const lock = yield* Semaphore.make(1)
  let revision = 0
  let durable = 0
  let committed: string | undefined
  let inFlight = false
  let failures = 0
  let backupErased = true

  const cancelTimers = () => {
    regular.cancel()
    cosmetic.cancel()
  }

  // The first save moves the earlier content into the backup, the second replaces it there.
  const put = Effect.fnUntraced(function* (turn: number, text: string) {
    const saved = yield* storage.save(file, text)
    if (!saved || backupErased || turn <= durable) return saved
    backupErased = yield* storage.save(file, text)
    return backupErased
  })

  const settle = (turn: number, text: string, saved: boolean): boolean => {
    // A flush has written something newer meanwhile.
    if (turn <= durable) return true
    if (saved) {
      committed = text
      durable = turn
      failures = 0
    } else failures++
    if (revision !== durable && enabled()) {
      regular.startIfIdle(saved ? delayMs : Math.min(LONGEST_RETRY_MS, 1000 * 2 ** Math.min(failures, 5)), save)
    }
    return saved
  }

  const write = (forced: boolean): Effect.Effect<boolean> =>
    Effect.suspend(() => {
      if (!enabled()) return Effect.succeed(false)
      if (forced) revision++
      if (revision === durable) return Effect.succeed(true)
      cancelTimers()
      const text = read()
      const turn = revision
      if (!forced && backupErased && text === committed) {
        durable = turn
        return Effect.succeed(true)
      }
      inFlight = true
      return Effect.map(put(turn, text), (saved) => {
        inFlight = false
        return settle(turn, text, saved)
      })
    }).pipe(lock.withPermit)

  const save = write(false)

  const changed = (isCosmetic = false) => {
    revision++
    if (isCosmetic) cosmetic.startIfIdle(COSMETIC_DELAY_MS, Effect.asVoid(save))
    else regular.startIfIdle(delayMs, Effect.asVoid(save))
  }

  const flush = () => {
    cancelTimers()
    if (!enabled()) return
    const text = read()
    if (!inFlight && backupErased && text === committed) {
      durable = revision
      return
    }
    if (!storage.saveNow(file, text)) return
    if (!backupErased) backupErased = storage.saveNow(file, text)
    committed = text
    revision++
    durable = revision
  }

  return {
    pending: () => revision !== durable,
    restored: (text) => {
      committed = text
    },
    changed,
    save,
    checkpoint: write(true),
    erase: Effect.suspend(() => {
      backupErased = false
      return write(true)
    }),
    flush,
  } satisfies SessionWriter
})
