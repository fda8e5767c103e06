import { accessSync, constants, readFileSync, realpathSync, statSync } from "node:fs"
import { delimiter, join } from "node:path"

const NAMES = ["chromium", "chromium-browser", "google-chrome-stable", "google-chrome"]

const isExecutable = (path: string): boolean => {
  try {
    accessSync(path, constants.X_OK)
    return statSync(path).isFile()
  } catch {
    return false
  }
}

const LONGEST_SCRIPT_BYTES = 64 * 1024

/** Snaps and flatpaks can't read hidden folders, and so neither most profiles. On Ubuntu a script starts one. */
const isConfined = (path: string): boolean => {
  const script = statSync(path).size < LONGEST_SCRIPT_BYTES ? readFileSync(path, "latin1") : ""
  return /\/(snap|flatpak)\b/.test(`${realpathSync(path)}\n${script}`)
}

/** The installed Chromium: the one that `FERRUNE_CHROMIUM` names while it is there, else the first one on PATH, and a confined one last. */
export const findChromium = (environment: NodeJS.ProcessEnv = process.env): string => {
  const named = environment.FERRUNE_CHROMIUM
  if (named && isExecutable(named)) return named
  const folders = (environment.PATH ?? "").split(delimiter).filter((folder) => folder !== "")
  const programs = NAMES.flatMap((name) => folders.map((folder) => join(folder, name))).filter(isExecutable)
  const found = programs.find((path) => !isConfined(path)) ?? programs[0]
  if (found === undefined) throw new Error("No Chromium was found. Install it, or name it in FERRUNE_CHROMIUM.")
  return found
}
