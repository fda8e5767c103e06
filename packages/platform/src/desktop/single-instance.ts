import { createHash } from "node:crypto"
import { once } from "node:events"
import { mkdirSync, rmSync } from "node:fs"
import { connect, createServer, type ListenOptions, type Socket } from "node:net"
import { join, resolve } from "node:path"
import { DatabaseSync } from "node:sqlite"
import { text } from "node:stream/consumers"
import { setTimeout as wait } from "node:timers/promises"

const LOCK = "instance.lock"
const SOCKET = "instance.sock"
const MAX_ARGUMENTS = 1024 * 1024
const ANSWERS_WITHIN_MS = 3_000
const RETRY_MS = 50

/**
 * The system lets go of the lock however the process ends, which a file of our own could not promise. Kept for the life
 * of the process.
 */
const lock = (folder: string): DatabaseSync | undefined => {
  const database = new DatabaseSync(join(folder, LOCK))
  try {
    database.exec("PRAGMA locking_mode = EXCLUSIVE; BEGIN EXCLUSIVE")
    return database
  } catch {
    database.close()
    return undefined
  }
}

/** The path of a socket may be a hundred characters at most, so it is named from its folder. */
const fromFolder = <Value>(folder: string, use: (address: string) => Value): Value => {
  if (process.platform === "win32") {
    return use(`\\\\.\\pipe\\ferrune-${createHash("sha256").update(resolve(folder)).digest("hex")}`)
  }
  const previous = process.cwd()
  process.chdir(folder)
  try {
    return use(SOCKET)
  } finally {
    process.chdir(previous)
  }
}

/** Leaves the socket open for the answer. */
const readArguments = async (socket: Socket): Promise<ReadonlyArray<string>> => {
  const chunks: Array<Buffer> = []
  socket.on("data", (chunk) => {
    chunks.push(chunk)
    if (socket.bytesRead > MAX_ARGUMENTS) socket.destroy(new Error("Another start sent too much"))
  })
  await once(socket, "end")
  const sent: unknown = JSON.parse(Buffer.concat(chunks).toString())
  return Array.isArray(sent) ? sent.filter((argument) => typeof argument === "string") : []
}

const listen = (folder: string, hear: (args: ReadonlyArray<string>) => void): void => {
  const server = createServer({ allowHalfOpen: true }, (socket) => {
    readArguments(socket).then(
      (args) => {
        socket.end("heard")
        hear(args)
      },
      () => socket.destroy(),
    )
  })
  server.on("error", (cause) => console.error("Other starts can't be heard", cause))
  server.unref()
  rmSync(join(folder, SOCKET), { force: true })
  fromFolder(folder, (path) => server.listen({ path } satisfies ListenOptions))
}

const tell = async (folder: string, args: ReadonlyArray<string>): Promise<boolean> => {
  const socket = fromFolder(folder, (path) => connect({ path, allowHalfOpen: true }))
  socket.setTimeout(ANSWERS_WITHIN_MS, () => socket.destroy())
  socket.end(JSON.stringify(args))
  return text(socket).then(
    (answer) => answer === "heard",
    () => false,
  )
}

/**
 * Makes this process the only one that uses the folder. When there is one already, that one hears this one's arguments
 * and the answer is false.
 */
export const becomeOnlyInstance = async (
  folder: string,
  args: ReadonlyArray<string>,
  hear: (args: ReadonlyArray<string>) => void,
): Promise<boolean> => {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  for (let waited = 0; ; waited += RETRY_MS) {
    const held = lock(folder)
    if (held !== undefined) {
      process.once("exit", () => held.close())
      listen(folder, hear)
      return true
    }
    // The other one may just be starting or ending.
    if ((await tell(folder, args)) || waited >= ANSWERS_WITHIN_MS) return false
    await wait(RETRY_MS)
  }
}
