import { execFile, spawn } from "node:child_process"
import { readFileSync } from "node:fs"
import { homedir } from "node:os"
import { join } from "node:path"
import { promisify } from "node:util"

const run = promisify(execFile)
const LOOKUP_TIMEOUT_MS = 2_000

const OPENERS: Partial<Record<NodeJS.Platform, readonly [program: string, ...args: ReadonlyArray<string>]>> = {
  darwin: ["open"],
  win32: ["rundll32", "url.dll,FileProtocolHandler"],
}

/** Hands a path or an address to the application that the system has for it, without waiting for it. */
export const openWithSystem = (target: string): void => {
  const [program, ...args] = OPENERS[process.platform] ?? ["xdg-open"]
  const opener = spawn(program, [...args, target], { stdio: "ignore", detached: true })
  opener.on("error", (cause) => console.error("The system could not open something", cause))
  opener.unref()
}

const dataFolders = (): ReadonlyArray<string> => [
  process.env.XDG_DATA_HOME || join(homedir(), ".local/share"),
  ...(process.env.XDG_DATA_DIRS || "/usr/local/share:/usr/share").split(":"),
]

const readName = (entry: string): string | undefined => {
  for (const folder of dataFolders())
    try {
      return /^Name=(.+)$/m.exec(readFileSync(join(folder, "applications", entry), "utf8"))?.[1]
    } catch {
      // The entry lies in another folder.
    }
  return undefined
}

/** The name of the application that opens addresses of this scheme; none when the system knows of none. */
export const applicationFor = async (scheme: string): Promise<string | undefined> => {
  if (process.platform !== "linux" || !/^[a-z][a-z0-9+.-]*$/.test(scheme)) return undefined
  try {
    const query = ["query", "default", `x-scheme-handler/${scheme}`]
    const { stdout } = await run("xdg-mime", query, { timeout: LOOKUP_TIMEOUT_MS })
    const entry = stdout.trim()
    return entry === "" || entry.includes("/") ? undefined : (readName(entry) ?? entry)
  } catch (cause) {
    console.warn("The application for an address is unknown", cause)
    return undefined
  }
}
