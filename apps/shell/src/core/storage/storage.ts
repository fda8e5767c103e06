import { basename } from "node:path"
import { Context, Effect, Layer, Semaphore } from "effect"
import { Disk, DiskReserve, isFull } from "./disk.ts"
import { makeLoading } from "./loading.ts"
import { makePlacing } from "./placing.ts"
import type { Readable } from "./readability.ts"
import { isInside } from "./recovery.ts"
import { makeTroubleWatch, type Trouble } from "./trouble.ts"

/**
 * Every settings and session file goes through here. Nothing fails its caller: failures are logged, and a write answers
 * whether its content, or a newer one, is in place.
 */
export class Storage extends Context.Service<
  Storage,
  {
    readonly read: (file: string) => Effect.Effect<string | undefined>
    /** Reads a saved file, its backup when it is damaged; nothing only when there is no such file. */
    readonly load: (file: string, readable: Readable) => Effect.Effect<string | undefined>
    readonly readBytes: (file: string) => Effect.Effect<Uint8Array | undefined>
    readonly list: (folder: string) => Effect.Effect<ReadonlyArray<string>>
    readonly write: (file: string, data: string | Uint8Array) => Effect.Effect<boolean>
    /** Writes the file and keeps its previous content as the backup. */
    readonly save: (file: string, text: string) => Effect.Effect<boolean>
    /** Saves before it returns, for when the process is about to end. */
    readonly saveNow: (file: string, text: string) => boolean
    readonly append: (file: string, line: string) => Effect.Effect<void>
    readonly makeDirectory: (folder: string) => Effect.Effect<void>
    /** Refuses every later write in the folder. */
    readonly seal: (folder: string) => void
    readonly remove: (file: string) => Effect.Effect<void>
    readonly removeDirectory: (folder: string) => Effect.Effect<void>
    /** Hears when the disk has hardly any room for this folder, and when saving begins to fail. */
    readonly onTrouble: (folder: string, listener: (trouble: Trouble) => void) => void
    /** Whether the latest content of some file could not be saved. */
    readonly isFailing: () => boolean
  }
>()("vesk/Storage") {
  static readonly layer = Layer.effect(
    Storage,
    Effect.suspend(() => makeStorage),
  )
}

const makeStorage = Effect.gen(function* () {
  const disk = yield* Disk
  const logNow = Effect.runSyncWith(yield* Effect.context())
  const permit = yield* Semaphore.make(1)
  const drawOnReserve = yield* DiskReserve
  const trouble = makeTroubleWatch(disk)
  const placing = makePlacing(disk, {
    placed: ({ file }) => trouble.end(file),
    refused: ({ file, backup }, cause, bytes) => {
      const hasRoom = backup && isFull(cause) && drawOnReserve(bytes)
      if (hasRoom) trouble.approach(file)
      return hasRoom
    },
    failed: ({ file, backup }, cause) => backup && trouble.begin(file, cause),
  })
  const sealed = new Set<string>()

  yield* Effect.addFinalizer(() => permit.withPermit(Effect.void))

  const refusalOf = (path: string) => {
    for (const folder of sealed) {
      if (isInside(path, folder))
        return Effect.logWarning(`${basename(path)} is not written: it is the Private profile's`)
    }
    return undefined
  }

  /** Does the work to its end, answering whether it was done. */
  const attempt = (problem: string, work: () => Promise<unknown>) =>
    Effect.tryPromise({ try: work, catch: (cause) => cause }).pipe(
      Effect.as(true),
      Effect.catch((cause) => Effect.logWarning(problem, cause).pipe(Effect.as(false))),
      Effect.uninterruptible,
    )

  const put = (file: string, data: string | Uint8Array, backup: boolean) => {
    const turn = placing.ask()
    return Effect.suspend(
      () =>
        refusalOf(file)?.pipe(Effect.as(false)) ??
        permit.withPermit(attempt(`Could not write ${file}`, () => placing.place({ file, turn, backup }, data))),
    ).pipe(Effect.uninterruptible)
  }

  const write = (file: string, data: string | Uint8Array) => put(file, data, false)
  const loading = makeLoading({ disk, write, exclusively: permit.withPermit })

  const saveNow = (file: string, text: string) => {
    const refusal = refusalOf(file)
    if (refusal !== undefined) {
      logNow(refusal)
      return false
    }
    try {
      placing.placeNow({ file, turn: placing.ask(), backup: true }, text)
      return true
    } catch (cause) {
      logNow(Effect.logWarning(`Could not write ${file}`, cause))
      return false
    }
  }

  const append = (file: string, line: string) =>
    Effect.suspend(
      () =>
        refusalOf(file) ??
        permit.withPermit(
          attempt(`Could not write ${file}`, () => disk.promises.appendFile(file, `${line}\n`, { mode: 0o600 })),
        ),
    ).pipe(Effect.asVoid)

  const makeDirectory = (folder: string) =>
    Effect.suspend(
      () =>
        refusalOf(folder) ??
        attempt(`Could not make ${folder}`, () => disk.promises.mkdir(folder, { recursive: true, mode: 0o700 })),
    ).pipe(Effect.asVoid)

  const removeAll = (path: string, recursive: boolean) =>
    attempt(`Could not delete ${path}`, () =>
      disk.promises.rm(path, { force: true, recursive, maxRetries: recursive ? 3 : 0 }),
    ).pipe(Effect.asVoid)

  return Storage.of({
    read: (file) => loading.readBytes(file).pipe(Effect.map((bytes) => bytes?.toString())),
    load: loading.load,
    readBytes: loading.readBytes,
    list: loading.list,
    write,
    save: (file, text) => put(file, text, true),
    saveNow,
    append,
    makeDirectory,
    seal: (folder) => void sealed.add(folder),
    remove: (file) => removeAll(file, false),
    removeDirectory: (folder) => removeAll(folder, true),
    onTrouble: trouble.onTrouble,
    isFailing: trouble.isFailing,
  })
})
