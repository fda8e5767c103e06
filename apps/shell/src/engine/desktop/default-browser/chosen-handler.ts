import { readFileSync } from "node:fs"
import { join } from "node:path"
import type { Environment } from "../../../process/environment.ts"

const linesOf = (path: string): ReadonlyArray<string> => {
  try {
    return readFileSync(path, "utf8").split("\n")
  } catch {
    // Most of these files don't exist.
    return []
  }
}

/** What the list says under its default applications; nothing when that says nothing. */
const defaultIn = (lines: ReadonlyArray<string>, type: string): string | undefined => {
  const start = lines.findIndex((line) => line.trim() === "[Default Applications]")
  if (start === -1) return undefined
  const section = lines.slice(start + 1)
  const end = section.findIndex((line) => line.startsWith("["))
  const own = section.slice(0, end === -1 ? undefined : end).find((line) => line.startsWith(`${type}=`))
  return own
    ?.slice(type.length + 1)
    .split(";", 1)[0]
    ?.trim()
}

/**
 * The desktop entry that the user has chosen for a scheme. The desktop's own tool would answer too, but takes a hundred
 * processes for it, and this is asked each time that the window comes to the front.
 */
export const chosenHandler = (environment: Environment, home: string, scheme: string): string | undefined => {
  const folder = environment.XDG_CONFIG_HOME || join(home, ".config")
  const desktops = (environment.XDG_CURRENT_DESKTOP ?? "").split(":").filter((name) => name !== "")
  const lists = [...desktops.map((name) => `${name.toLowerCase()}-mimeapps.list`), "mimeapps.list"]
  for (const list of lists) {
    const entry = defaultIn(linesOf(join(folder, list)), `x-scheme-handler/${scheme}`)
    if (entry !== undefined) return entry
  }
  return undefined
}
