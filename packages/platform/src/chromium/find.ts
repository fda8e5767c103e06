import { accessSync, constants } from "node:fs"
import { delimiter, join } from "node:path"

const NAMES = ["chromium", "chromium-browser", "google-chrome-stable", "google-chrome"]

const isExecutable = (path: string): boolean => {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}

/** The installed Chromium: the one that `FERRUNE_CHROMIUM` names while it is there, else the first one on PATH. */
export const findChromium = (environment: NodeJS.ProcessEnv = process.env): string => {
  const named = environment.FERRUNE_CHROMIUM
  if (named && isExecutable(named)) return named
  const folders = (environment.PATH ?? "").split(delimiter).filter((folder) => folder !== "")
  const found = NAMES.flatMap((name) => folders.map((folder) => join(folder, name))).find(isExecutable)
  if (found === undefined) throw new Error("No Chromium was found. Install it, or name it in FERRUNE_CHROMIUM.")
  return found
}
