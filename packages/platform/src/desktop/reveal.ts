/*
 * Asks the system's file manager to show a file, without waiting for the result. On platforms
 * other than macOS and Windows this goes over D-Bus, and when that fails the folder is opened with
 * nothing selected.
 */
import { execFile } from "node:child_process"
import { dirname } from "node:path"
import { pathToFileURL } from "node:url"
import { openWithSystem } from "./opener.ts"

/**
 * Asking for a reply makes dbus-send wait for one, so that a missing file manager is reported as a
 * failure.
 */
const FILE_MANAGER = [
  "--session",
  "--print-reply",
  "--reply-timeout=3000",
  "--dest=org.freedesktop.FileManager1",
  "/org/freedesktop/FileManager1",
  "org.freedesktop.FileManager1.ShowItems",
]

/** Shows a file in its folder, selected where the system can. */
export const revealFile = (path: string): void => {
  switch (process.platform) {
    case "darwin":
      return void execFile("open", ["-R", path])
    case "win32":
      return void execFile("explorer.exe", [`/select,${path}`])
    default: {
      // A comma would begin another address.
      const address = pathToFileURL(path).href.replaceAll(",", "%2C")
      execFile("dbus-send", [...FILE_MANAGER, `array:string:${address}`, "string:"], (failure) => {
        if (failure) openWithSystem(dirname(path))
      })
    }
  }
}
