/*
 * Answers SQL queries about a database that another program may have open, without opening the
 * original. The file and its companions are first copied to a private folder, again if they
 * changed meanwhile; a worker thread then opens the copy and posts back one list of rows per
 * query. Failures of the folder, the copying or the worker, and running out of time, end as
 * DatabaseUnreadable.
 */
import { copyFile, rm, stat } from "node:fs/promises"
import { basename, join } from "node:path"
import { Worker } from "node:worker_threads"
import { Effect, Schema } from "effect"
import { privateFolder } from "../../process/private-folders.ts"

export class DatabaseUnreadable extends Schema.TaggedError<DatabaseUnreadable>()("DatabaseUnreadable", {
  message: Schema.String,
}) {}

export interface Query {
  readonly sql: string
  readonly values?: ReadonlyArray<string | number>
}

type Rows = ReadonlyArray<unknown>

/**
 * If the files change during each of these attempts, the last copy is used as it is.
 */
const MAX_COPIES = 5
const TIMEOUT = "60 seconds"

/** What has changed since the last moment that everything was in the database itself. */
const UNFINISHED = ["-wal", "-journal"]

/**
 * node:sqlite works synchronously, so a long query would hold up the main thread if it ran there.
 * The text is run as CommonJS, hence require.
 */
const READER = `
const { DatabaseSync } = require("node:sqlite")
const { parentPort, workerData: { file, queries } } = require("node:worker_threads")
const database = new DatabaseSync(file)
try {
  parentPort.postMessage(queries.map(({ sql, values = [] }) => database.prepare(sql).all(...values)))
} finally {
  database.close()
}`

const failed = (cause: unknown) =>
  new DatabaseUnreadable({ message: cause instanceof Error ? cause.message : String(cause) })

/**
 * A missing file gives "undefined undefined", so a companion that appears or vanishes changes the
 * result too.
 */
const changedAt = async (file: string) => {
  const files = [file, ...UNFINISHED.map((suffix) => file + suffix)]
  const found = await Promise.all(files.map((path) => stat(path).catch(() => undefined)))
  return found.map((one) => `${one?.mtimeMs} ${one?.size}`).join()
}

/** The browser that owns the database may write while its files are copied: such a copy holds half of a change. */
const copyWhole = async (file: string, folder: string): Promise<string> => {
  const copy = join(folder, basename(file))
  for (let left = MAX_COPIES; left > 0; left--) {
    const before = await changedAt(file)
    await copyFile(file, copy)
    for (const suffix of UNFINISHED) {
      // A companion that is gone now may have been copied in an earlier attempt. Its leftover must
      // go, or SQLite would apply it to a newer database.
      await copyFile(file + suffix, copy + suffix).catch(() => rm(copy + suffix, { force: true }))
    }
    if ((await changedAt(file)) === before) break
  }
  return copy
}

const ask = (file: string, queries: ReadonlyArray<Query>) =>
  Effect.callback<ReadonlyArray<Rows>, DatabaseUnreadable>((resume) => {
    const worker = new Worker(READER, { eval: true, workerData: { file, queries }, stderr: true })
    worker.once("message", (answers) => resume(Effect.succeed(answers)))
    worker.once("error", (cause) => resume(Effect.fail(failed(cause))))
    // Runs when the effect is interrupted, as by the timeout, so that a query which takes too long
    // doesn't keep its thread.
    return Effect.promise(() => worker.terminate())
  })

/** Answers each query from a copy of another program's database, in a thread of its own. */
export const queryCopy = Effect.fnUntraced(
  function* (file: string, queries: ReadonlyArray<Query>, name: "vesk-import" | "vesk-arc" = "vesk-import") {
    // Acquired within the scope that closes when this function ends, so the copy's path must not
    // leave it. The time limit covers the copying as well as the queries.
    const folder = yield* privateFolder(name).pipe(Effect.mapError(failed))
    const copy = yield* Effect.tryPromise({ try: () => copyWhole(file, folder), catch: failed })
    return yield* ask(copy, queries)
  },
  Effect.scoped,
  Effect.timeoutOrElse({ duration: TIMEOUT, orElse: () => Effect.fail(failed("It took too long to read")) }),
)
