import type { BigIntStats } from "node:fs"
import { link, lstat, mkdir, mkdtemp, open, realpath, rm, stat } from "node:fs/promises"
import { basename, isAbsolute, join } from "node:path"
import { type ControlError, fail } from "@ferrune/control"
import { Effect } from "effect"

interface ChosenFile {
  /** Where it really lies: a link with a harmless name may lead to a secret. */
  readonly path: string
  /** It keeps this under any name. */
  readonly identity: string
}

/** What takes a file's place, such as a link, may get its number. */
const identityOf = (found: BigIntStats): string | undefined =>
  found.isFile() ? `${found.dev} ${found.ino}` : undefined

const findFile = async (file: string): Promise<ChosenFile | undefined> => {
  const path = await realpath(file)
  const identity = identityOf(await stat(path, { bigint: true }))
  return identity === undefined ? undefined : { path, identity }
}

export const chooseFiles = (files: ReadonlyArray<string>): Effect.Effect<ReadonlyArray<ChosenFile>, ControlError> =>
  Effect.forEach(
    files,
    Effect.fnUntraced(function* (file) {
      if (!isAbsolute(file)) return yield* fail("Invalid", `${file} is not an absolute path`)
      const found = yield* Effect.promise(() => findFile(file).catch(() => undefined))
      return found ?? (yield* fail("Invalid", `There is no file ${file}`))
    }),
  )

/** For files on another disk. Gives whether it was the same one. */
const copyFile = async ({ path, identity }: ChosenFile, place: string): Promise<boolean> => {
  await using file = await open(path)
  if (identityOf(await file.stat({ bigint: true })) !== identity) return false
  await using copy = await open(place, "wx", 0o600)
  await copy.writeFile(file.createReadStream({ autoClose: false }))
  return true
}

const keepFile = async (folder: string, file: ChosenFile): Promise<string | undefined> => {
  const place = join(await mkdtemp(join(folder, "file-")), basename(file.path))
  const isLinked = await link(file.path, place).then(
    () => true,
    () => false,
  )
  const isSame = isLinked
    ? identityOf(await lstat(place, { bigint: true })) === file.identity
    : await copyFile(file, place)
  return isSame ? place : undefined
}

export type FileKeeper = ReturnType<typeof makeFileKeeper>

/**
 * Keeps the very files that the user agreed to. A page reads a file long after it got it, and by then a program that
 * may write beside it could have put another in its place.
 */
export const makeFileKeeper = (folder: string) => ({
  keep: (files: ReadonlyArray<ChosenFile>): Effect.Effect<ReadonlyArray<string>, ControlError> =>
    Effect.forEach(
      files,
      Effect.fnUntraced(function* (file) {
        const kept = yield* Effect.tryPromise({
          try: async () => {
            await mkdir(folder, { recursive: true, mode: 0o700 })
            return keepFile(folder, file)
          },
          catch: (cause) => fail("NotAvailable", `${file.path} can't be read: ${(cause as Error).message}`),
        })
        return kept ?? (yield* fail("NotAvailable", `${file.path} was replaced during approval. Try again.`))
      }),
    ),
  /** What no page of this run can have any more. */
  clear: Effect.promise(() => rm(folder, { recursive: true, force: true }).catch(() => {})),
})
