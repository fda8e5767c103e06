import { chmod, lstat, mkdir, readdir, rm } from "node:fs/promises"
import { basename, dirname, join } from "node:path"
import { DiscoveryJson, OPEN_TO_OTHERS, PROTOCOL_VERSION, socketDirProblem, socketPid } from "@ferrune/control"
import { isRunning } from "@ferrune/platform"
import { Effect, Option, Schema } from "effect"
import type { Storage } from "../../core/storage/storage.ts"

class SocketDirUnsafe extends Schema.TaggedError<SocketDirUnsafe>()("SocketDirUnsafe", {
  problem: Schema.String,
}) {}

const isPipe = process.platform === "win32"

const textOf = (cause: unknown): string => (cause instanceof Error ? cause.message : String(cause))

const attempt = <Value>(work: () => Promise<Value>) =>
  Effect.tryPromise({ try: work, catch: (cause) => new SocketDirUnsafe({ problem: textOf(cause) }) })

const privateDirProblem = (folder: string) =>
  Effect.map(
    attempt(() => lstat(folder)),
    (status) => socketDirProblem(status, process.getuid?.() ?? status.uid),
  )

/** Sockets of browsers that ended without a chance to remove them. */
const removeStale = (folder: string) =>
  attempt(async () => {
    for (const name of await readdir(folder)) {
      const pid = socketPid(name)
      if (pid !== undefined && pid !== process.pid && !isRunning(pid)) await rm(join(folder, name), { force: true })
    }
  })

/** Makes a place for the socket that only the user can enter. A link, a file, or another user's folder is left alone. */
export const prepareSocketFolder = Effect.fn("prepareSocketFolder")(function* (socket: string) {
  if (isPipe) return
  const folder = dirname(socket)
  yield* attempt(() => mkdir(folder, { recursive: true, mode: 0o700 }))
  const problem = yield* privateDirProblem(folder)
  if (problem !== undefined && problem !== OPEN_TO_OTHERS) return yield* new SocketDirUnsafe({ problem })
  yield* attempt(() => chmod(folder, 0o700))
  const left = yield* privateDirProblem(folder)
  if (left !== undefined) return yield* new SocketDirUnsafe({ problem: left })
  yield* attempt(() => rm(socket, { force: true }))
  yield* removeStale(folder)
})

const decodeDiscovery = Schema.decodeUnknownOption(DiscoveryJson)

/** Removes the discovery file, unless another browser has written its own since. */
const removeOwnDiscovery = (storage: Pick<Storage["Service"], "read" | "remove">, file: string) =>
  Effect.gen(function* () {
    const found = Option.getOrUndefined(decodeDiscovery(yield* storage.read(file)))
    if (found?.pid === process.pid) yield* storage.remove(file)
  })

/** Lets programs find the socket, for as long as the caller's scope lives. */
export const publishSocket = Effect.fnUntraced(function* (
  storage: Pick<Storage["Service"], "read" | "remove" | "write">,
  socket: string,
  file: string,
) {
  if (!isPipe) yield* attempt(() => chmod(socket, 0o600))
  const discovery = { socket, pid: process.pid, protocolVersion: PROTOCOL_VERSION }
  yield* Effect.acquireRelease(storage.write(file, JSON.stringify(discovery)), () => removeOwnDiscovery(storage, file))
  yield* Effect.logDebug(`Agents find the browser at ${basename(socket)}`)
})
