import type * as fs from "node:fs"
import { basename, dirname, join } from "node:path"
import { Clock, Effect } from "effect"
import { isMissing } from "./disk.ts"
import type { Readable } from "./readability.ts"
import { backupOf, isSetAside, isTempOf, setAsideOf } from "./recovery.ts"

interface Recovering {
  readonly disk: typeof fs
  readonly write: (file: string, data: Uint8Array) => Effect.Effect<boolean>
  readonly exclusively: <A>(work: Effect.Effect<A>) => Effect.Effect<A>
}

/** Reads a saved file; what is damaged is kept aside, and the backup steps in. */
export const makeLoading = ({ disk, write, exclusively }: Recovering) => {
  const list = (folder: string) => Effect.promise(() => disk.promises.readdir(folder).catch((): Array<string> => []))

  const readBytes = (file: string) =>
    Effect.promise(() => disk.promises.readFile(file).catch((): undefined => undefined))

  const sweep = Effect.fnUntraced(function* (file: string) {
    const folder = dirname(file)
    for (const entry of yield* list(folder)) {
      if (!isTempOf(file, entry)) continue
      yield* Effect.promise(() => disk.promises.rm(join(folder, entry), { force: true }).catch(() => {}))
    }
  })

  /** Gives the file another name, beside its own or in place of it. Neither needs space on the disk. */
  const name = (file: string, by: "link" | "rename", other: string) =>
    Effect.promise(() =>
      disk.promises[by](file, other).then(
        () => basename(other),
        (): undefined => undefined,
      ),
    )

  const nameAside = Effect.fnUntraced(function* (file: string, by: "link" | "rename") {
    return yield* name(file, by, setAsideOf(file, yield* Clock.currentTimeMillis))
  })

  /** Nothing only when there is no such file; what can't be read at all counts as empty. */
  const readOriginal = (file: string): Effect.Effect<Buffer | undefined> =>
    Effect.tryPromise({ try: () => disk.promises.readFile(file), catch: (cause) => cause }).pipe(
      Effect.catch((cause) => {
        if (isMissing(cause)) return Effect.undefined
        return Effect.logWarning(`${basename(file)} could not be read; it is moved aside`, cause).pipe(
          Effect.andThen(nameAside(file, "rename")),
          Effect.as(Buffer.alloc(0)),
        )
      }),
    )

  const copyAside = Effect.fnUntraced(function* (file: string, bytes: Buffer) {
    const folder = dirname(file)
    for (const entry of yield* list(folder)) {
      if (isSetAside(file, entry) && (yield* readBytes(join(folder, entry)))?.equals(bytes)) return entry
    }
    const copy = setAsideOf(file, yield* Clock.currentTimeMillis)
    return (yield* write(copy, bytes)) ? basename(copy) : undefined
  })

  /** Puts the backup's content in the file's place, if it reads. */
  const restore = Effect.fnUntraced(function* (file: string, placed: boolean, readable: Readable) {
    const backup = yield* readBytes(backupOf(file))
    const text = backup?.toString()
    if (backup === undefined || text === undefined || readable(text) === "Unreadable") return undefined
    if (placed && !(yield* write(file, backup))) yield* name(backupOf(file), "link", file)
    return text
  })

  const fromBackup = Effect.fnUntraced(function* (file: string, damaged: string, kept: boolean, readable: Readable) {
    const text = yield* restore(file, kept, readable)
    const outcome = text === undefined ? ", nor its backup; it starts over" : "; its backup is used instead"
    yield* Effect.logWarning(`${basename(file)} could not be read${outcome}`)
    return text ?? damaged
  })

  const fromUnreadable = Effect.fnUntraced(function* (file: string, bytes: Buffer, readable: Readable) {
    if (bytes.length === 0) return yield* fromBackup(file, "", true, readable)
    // A full disk refuses the copy, not the rename. When both fail, this is the only original: nothing is written over it.
    const kept = (yield* copyAside(file, bytes)) ?? (yield* nameAside(file, "rename"))
    if (kept !== undefined) yield* Effect.logWarning(`${basename(file)} is kept as ${kept}`)
    return yield* fromBackup(file, bytes.toString(), kept !== undefined, readable)
  })

  const fromPartial = Effect.fnUntraced(function* (file: string, bytes: Buffer) {
    const kept = (yield* copyAside(file, bytes)) ?? (yield* nameAside(file, "link"))
    const left = `Some of ${basename(file)} could not be read and is left out`
    yield* Effect.logWarning(kept === undefined ? left : `${left}; it is kept as ${kept}`)
    return bytes.toString()
  })

  const load = Effect.fn("Storage.load")(function* (file: string, readable: Readable) {
    yield* exclusively(sweep(file))
    const bytes = yield* readOriginal(file)
    if (bytes === undefined) return undefined
    const text = bytes.toString()
    switch (readable(text)) {
      case "Whole":
        return text
      case "Partial":
        return yield* fromPartial(file, bytes)
      case "Unreadable":
        return yield* fromUnreadable(file, bytes, readable)
    }
  })

  return { list, readBytes, load }
}
