import { readlinkSync, rmSync } from "node:fs"
import { hostname } from "node:os"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { readProcess } from "../../processes.ts"
import { removeSocketFolder } from "../../socket-folder.ts"
import { signalProcess } from "../signal-process.ts"

const ENDS_WITHIN_MS = 3_000
const CHECK_MS = 20
const LOCKS = ["SingletonLock", "SingletonSocket", "SingletonCookie"]

const linkOf = (profileFolder: string, name: string): string | undefined => {
  try {
    return readlinkSync(join(profileFolder, name))
  } catch {
    return undefined
  }
}

const ownerOf = (profileFolder: string): { readonly host: string; readonly pid: number } | undefined => {
  const lock = linkOf(profileFolder, "SingletonLock")
  if (lock === undefined) return undefined
  const [, host = "", pid] = /^(.*)-(\d+)$/.exec(lock) ?? []
  return { host, pid: Number(pid) }
}

/** The number may belong to another program by now. On a display Chromium writes its arguments anew, with spaces between them. */
const usesFolder = (pid: number, profileFolder: string): boolean =>
  `${readProcess(pid, "cmdline")} `.replaceAll("\0", " ").includes(` --user-data-dir=${profileFolder} `)

/**
 * Ends a Chromium that outlived the main process which started it: a new one would hand over to it and exit. The caller
 * is the only instance of the application on this folder.
 */
export const endStaleChromium = async (profileFolder: string): Promise<void> => {
  const owner = ownerOf(profileFolder)
  if (owner === undefined) return
  const isRunning = () => owner.host === hostname() && usesFolder(owner.pid, profileFolder)
  // At first none: most likely it is ending by itself, and still writes its cookies.
  for (const signal of [0, "SIGTERM", "SIGKILL"] as const) {
    if (!isRunning()) break
    signalProcess(owner.pid, signal)
    for (let waited = 0; waited < ENDS_WITHIN_MS && isRunning(); waited += CHECK_MS) await wait(CHECK_MS)
  }
  const socket = linkOf(profileFolder, "SingletonSocket")
  if (socket !== undefined) removeSocketFolder(socket, "SingletonCookie")
  for (const name of LOCKS) rmSync(join(profileFolder, name), { force: true })
}
