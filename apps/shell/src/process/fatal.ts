import { mkdirSync, statfsSync, statSync, writeFileSync } from "node:fs"
import { dirname, join } from "node:path"
import { type Application, showErrorBox } from "@ferrune/platform/startup"
import { isWritable } from "./is-writable.ts"

const STARTUP_LOG = "startup-error.log"

const startupFailureMessage = (log?: string): string => {
  const sentence = "Something went wrong as Ferrune Browser was starting, so it has to close."
  return log === undefined ? sentence : `${sentence} What happened is written to ${log}.`
}

/** With less, Chromium doesn't open a window. */
const ROOM_TO_START_BYTES = 8 * 1024 * 1024

const hasRoom = (folder: string): boolean => {
  try {
    const { bavail, bsize } = statfsSync(folder)
    return bavail * bsize >= ROOM_TO_START_BYTES
  } catch {
    return true
  }
}

/** A single start with `sudo` can leave the folder to root, or the one that it lies in. */
const refusalOf = (folder: string): string => {
  if (isWritable(folder)) return ""
  try {
    const { uid } = statSync(folder)
    return `\n${folder} belongs to ${uid === 0 ? "root" : `user ${uid}`}. Make it yours, then start it again.`
  } catch {
    return refusalOf(dirname(folder))
  }
}

const writeStartupLog = (folder: string, details: string): string | undefined => {
  const log = join(folder, STARTUP_LOG)
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    writeFileSync(log, `${new Date().toISOString()}\n${details}\n`, { mode: 0o600 })
    return log
  } catch {
    return undefined
  }
}

/** The next start need not wait until the user has closed the box. */
const endWithBox = (application: Application, title: string, message: string): never => {
  process.once("exit", () => showErrorBox(title, message))
  return application.exit(1)
}

/** Says why the browser doesn't start, and ends. */
export const failToStart = (application: Application, details: string): never => {
  const log = writeStartupLog(application.path("logs"), details)
  const folder = application.path("userData")
  const reason = hasRoom(folder) ? refusalOf(folder) : "\nYour disk is full. Free some space, then start it again."
  if (log === undefined && reason === "") console.error(details)
  const message = startupFailureMessage(log)
  return endWithBox(application, "Ferrune could not start", message + reason)
}

/** Without Chromium there is no window, and every later start would hand its links to a process that shows nothing. */
export const failToGoOn = (application: Application): never =>
  endWithBox(
    application,
    "Ferrune has to close",
    "Chromium ended again and again. Your tabs will be here when you open Ferrune Browser again.",
  )
