import { mkdirSync, mkdtempSync, readlinkSync, renameSync, rmSync, symlinkSync } from "node:fs"
import { connect, createServer, type Server, type Socket } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { removeSocketFolder } from "./socket-folder.ts"

/** What a later start of the application was asked to do. */
export interface Launch {
  readonly arguments: ReadonlyArray<string>
  readonly folder: string
}

const LOCK = "instance"
const ANSWERS_WITHIN_MS = 5_000
const MAX_LAUNCH_CHARACTERS = 1_000_000
const MAX_ATTEMPTS = 10

const codeOf = (cause: unknown): string | undefined => (cause as NodeJS.ErrnoException).code

const isLaunch = (value: unknown): value is Launch => {
  const { arguments: texts, folder } = (value ?? {}) as Record<string, unknown>
  return typeof folder === "string" && Array.isArray(texts) && texts.every((text) => typeof text === "string")
}

const readLaunch = (socket: Socket, onLaunch: (launch: Launch) => void): void => {
  let text = ""
  socket.setEncoding("utf8").on("error", () => {})
  socket.on("data", (part) => {
    text += part
    if (text.length > MAX_LAUNCH_CHARACTERS) socket.destroy()
    if (!text.endsWith("\n")) return
    socket.end("taken\n")
    try {
      const launch: unknown = JSON.parse(text)
      if (isLaunch(launch)) onLaunch(launch)
    } catch (cause) {
      console.error("Another start of the application was not understood", cause)
    }
  })
}

const listen = (path: string, onLaunch: (launch: Launch) => void): Promise<Server> =>
  new Promise((resolve, reject) => {
    const server = createServer((socket) => readLaunch(socket, onLaunch))
    server.once("error", reject)
    server.listen(path, () => resolve(server.unref()))
  })

/** False when nobody listens there any more. An instance that is too busy to answer counts as running. */
const deliver = (path: string, launch: Launch): Promise<boolean> =>
  new Promise((resolve) => {
    const socket = connect(path, () => socket.write(`${JSON.stringify(launch)}\n`))
    socket.resume().setTimeout(ANSWERS_WITHIN_MS, () => socket.destroy())
    socket.on("error", (cause) => resolve(!["ECONNREFUSED", "ENOENT"].includes(codeOf(cause) ?? "")))
    socket.on("close", () => resolve(true))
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

/** Two starts may judge the same lock at once: whoever moved away a newer one puts it back. */
const removeLock = (lock: string, holder: string): void => {
  const moved = `${lock}-${process.pid}-${Date.now()}`
  try {
    renameSync(lock, moved)
  } catch {
    return
  }
  const removed = holderOf(moved)
  if (removed !== undefined && removed !== holder) takeLock(lock, removed)
  rmSync(moved, { force: true })
}

/**
 * Makes this process the only instance on the folder, which then hears of every later start; or hands `launch` to the one
 * that runs and answers false.
 */
export const lockInstance = async (
  folder: string,
  launch: Launch,
  onLaunch: (launch: Launch) => void,
): Promise<boolean> => {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const lock = join(folder, LOCK)
  // A socket's path may not be long, wherever the folder lies.
  const socketFolder = mkdtempSync(join(process.env.XDG_RUNTIME_DIR || tmpdir(), "ferrune-instance-"))
  const path = join(socketFolder, "socket")
  const server = await listen(path, onLaunch)
  const release = () => rmSync(socketFolder, { recursive: true, force: true })
  for (let attempt = 0; attempt < MAX_ATTEMPTS; attempt++) {
    if (takeLock(lock, path)) {
      process.once("exit", () => {
        if (holderOf(lock) === path) rmSync(lock, { force: true })
        release()
      })
      return true
    }
    const holder = holderOf(lock)
    if (holder === undefined) continue
    if (await deliver(holder, launch)) break
    removeLock(lock, holder)
    removeSocketFolder(holder)
  }
  server.close()
  release()
  return false
}
