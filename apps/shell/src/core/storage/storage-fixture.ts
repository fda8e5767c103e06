/*
 * Gives the storage tests a temporary folder, a list of logged messages and a disk that fails on
 * demand. `inFolder` runs a test's work in a scope and deletes the folder when that scope closes.
 * `openStorage` builds a new Storage at each call, so calling it twice on one folder acts as a
 * restart.
 */
import * as fs from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { Context, Effect, Layer, Logger, type Scope } from "effect"
import { Disk, DiskReserve } from "./disk.ts"
import { Storage } from "./storage.ts"

const temporaryFolder = Effect.acquireRelease(
  Effect.sync(() => fs.mkdtempSync(join(tmpdir(), "ferrune-storage-"))),
  (folder) => Effect.sync(() => fs.rmSync(folder, { recursive: true, force: true })),
)

/**
 * Keeps just the first part of a message, so a cause logged after the text is left out of the
 * comparisons.
 */
const collecting = (messages: Array<string>) =>
  Logger.layer([
    Logger.make(({ message }) => void messages.push(String(Array.isArray(message) ? message[0] : message))),
  ])

/** Runs the work in a folder of its own, with the list of what is logged meanwhile. */
export const inFolder = <A>(
  work: (folder: string, warnings: ReadonlyArray<string>) => Effect.Effect<A, never, Scope.Scope>,
) => {
  const warnings: Array<string> = []
  return temporaryFolder.pipe(
    Effect.flatMap((folder) => work(folder, warnings)),
    Effect.scoped,
    Effect.provide(collecting(warnings)),
    Effect.runPromise,
  )
}

/**
 * By default the reserve gives nothing, so a full disk fails the write at once.
 */
export const openStorage = (disk: typeof fs = fs, drawOnReserve: (bytes: number) => boolean = () => false) =>
  Layer.build(
    Layer.provide(Storage.layer, [Layer.succeed(Disk, disk), Layer.succeed(DiskReserve, drawOnReserve)]),
  ).pipe(Effect.map((context) => Context.get(context, Storage)))

const refusal = () => Object.assign(new Error("No space left on device"), { code: "ENOSPC" })

const halfOf = (data: unknown) =>
  typeof data === "string" || data instanceof Uint8Array ? data.slice(0, data.length / 2) : data

/** A disk whose operations fail where `fails` says so; a refused write leaves half of its content. */
export const failingDisk = (fails: (operation: number, name: string) => boolean): typeof fs => {
  // Shared by the nested proxies, so synchronous calls, promise calls and calls on file handles
  // are numbered in one sequence.
  let operations = 0

  const guard = <T extends object>(target: T, delayed: boolean): T =>
    new Proxy(target, {
      get: (_, key) => {
        const member: unknown = Reflect.get(target, key)
        if (key === "promises") return guard(member as object, true)
        if (typeof member !== "function") return member
        // Makes `openSync` and the promise-based `open` both "open", so a test names an operation
        // once for both ways.
        const name = String(key).replace("Sync", "")
        const call = (parameters: Array<unknown>) => Reflect.apply(member, target, parameters)
        const answer = async (parameters: Array<unknown>) => {
          const result: unknown = await call(parameters)
          // The handle is guarded as well; otherwise its writeFile, sync and close would be
          // neither counted nor able to fail.
          return name === "open" ? guard(result as object, true) : result
        }
        return (...parameters: Array<unknown>) => {
          const failing = fails(operations++, name)
          if (!failing) return delayed ? answer(parameters) : call(parameters)
          if (name === "writeFile") call(parameters.map(halfOf))
          // Closes the file although the call is reported as failed, so no descriptor stays open.
          if (name === "close") call(parameters)
          if (delayed) return Promise.reject(refusal())
          throw refusal()
        }
      },
    })

  return guard(fs, false)
}
