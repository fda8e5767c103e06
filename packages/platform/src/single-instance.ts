import { lstatSync, mkdirSync, mkdtempSync, readlinkSync, renameSync, rmSync, symlinkSync } from "node:fs"
import { connect, createServer, type Server, type Socket } from "node:net"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { removeSocketFolder } from "./socket-folder.ts"

/** What a later start of the application was asked to do. */
export interface Launch {
  readonly arguments: ReadonlyArray<string>
  readonly folder: string
}

const LOCK = "instance"
const ANSWERS_WITHIN_MS = 5_000
/** An instance that ends has all of its files to write, and its Chromium to end. */
const ENDS_WITHIN_MS = 30_000
const TAKEN = "taken\n"
const ENDING = "ending\n"
const MAX_LAUNCH_CHARACTERS = 1_000_000
const MAX_ATTEMPTS = 10

const codeOf = (cause: unknown): string | undefined => (cause as NodeJS.ErrnoException).code

const isLaunch = (value: unknown): value is Launch => {
  const { arguments: texts, folder } = (value ?? {}) as Record<string, unknown>
  return typeof folder === "string" && Array.isArray(texts) && texts.every((text) => typeof text === "string")
}

/** Answers whether it is taken. An instance that is about to end takes nothing any more. */
export type TakeLaunch = (launch: Launch) => boolean

const readLaunch = (socket: Socket, take: TakeLaunch): void => {
  let text = ""
  socket.setEncoding("utf8").on("error", () => {})
  socket.on("data", (part) => {
    text += part
    if (text.length > MAX_LAUNCH_CHARACTERS) return void socket.end(TAKEN)
    if (!text.endsWith("\n")) return
    try {
      const launch: unknown = JSON.parse(text)
      // The other start waits until this process has ended, and the connection with it.
      if (isLaunch(launch) && !take(launch)) return void socket.unref().write(ENDING)
    } catch (cause) {
      console.error("Another start of the application was not understood", cause)
    }
    socket.end(TAKEN)
  })
}

const listen = (path: string, take: TakeLaunch): Promise<Server> =>
  new Promise((resolve, reject) => {
    const server = createServer((socket) => readLaunch(socket, take))
    server.once("error", reject)
    server.listen(path, () => resolve(server.unref()))
  })

/**
 * What became of the launch: no instance listens there any more, or the one that did has ended before it took it. An
 * instance that is too busy to answer counts as running.
 */
const deliver = (path: string, launch: Launch): Promise<"Taken" | "Absent" | "Ended"> =>
  new Promise((resolve) => {
    const socket = connect(path, () => socket.write(`${JSON.stringify(launch)}\n`))
    let answer = ""
    socket.setEncoding("utf8").setTimeout(ANSWERS_WITHIN_MS, () => {
      resolve("Taken")
      socket.destroy()
    })
    socket.on("data", (part) => {
      answer += part
      if (answer === ENDING) socket.setTimeout(ENDS_WITHIN_MS)
    })
    socket.on("error", (cause) => {
      if (["ECONNREFUSED", "ENOENT"].includes(codeOf(cause) ?? "")) resolve("Absent")
    })
    socket.on("close", () => resolve(answer === TAKEN ? "Taken" : "Ended"))
  })

const takeLock = (lock: string, path: string): boolean => {
  try {
    symlinkSync(path, lock)
    return true
  } catch (cause) {
    if (codeOf(cause) === "EEXIST") return false
    throw cause
  }
}

const holderOf = (lock: string): string | undefined => {
  try {
    return readlinkSync(lock)
  } catch {
    return undefined
  }
}

/** Where the system empties its temporary folder, another user can put a socket of that name. */
const isOwn = (lock: string, socket: string): boolean => {
  try {
    const owners = [process.getuid?.(), lstatSync(lock).uid]
    return owners.includes(lstatSync(dirname(socket)).uid)
  } catch {
    return false
  }
}

/** Two starts may judge the same lock at once: the one that moved away a newer lock puts it back. */
const removeLock = (lock: string, holder: string): void => {
  const moved = `${lock}-${process.pid}-${Date.now()}`
  try {
    renameSync(lock, moved)
  } catch (cause) {
    if (codeOf(cause) === "ENOENT") return
    throw cause
  }
  const removed = holderOf(moved)
  if (removed !== undefined && removed !== holder) takeLock(lock, removed)
  rmSync(moved, { force: true })
}

/**
 * Makes this process the only instance on the folder, which then hears of every later start; or hands `launch` to the one
 * that runs and answers false. An instance that is about to end is waited for.
 */
export const lockInstance = async (folder: string, launch: Launch, take: TakeLaunch): Promise<boolean> => {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const lock = join(folder, LOCK)
  // A socket's path may not be long, wherever the folder lies.
  const socketFolder = mkdtempSync(join(process.env.XDG_RUNTIME_DIR || tmpdir(), "ferrune-instance-"))
  const path = join(socketFolder, "socket")
  const server = await listen(path, take)
  process.once("exit", () => {
    if (holderOf(lock) === path) rmSync(lock, { force: true })
    rmSync(socketFolder, { recursive: true, force: true })
  })
  for (let attempt = 0; attempt < MAX_ATTEMPTS; attempt++) {
    if (takeLock(lock, path)) return true
    const holder = holderOf(lock)
    if (holder === undefined) continue
    const outcome = isOwn(lock, holder) ? await deliver(holder, launch) : "Absent"
    if (outcome === "Taken") break
    if (outcome === "Ended") continue
    removeLock(lock, holder)
    removeSocketFolder(holder)
  }
  server.close()
  return false
}
