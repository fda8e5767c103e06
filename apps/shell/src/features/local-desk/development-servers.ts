import { readdir, readFile, realpath } from "node:fs/promises"
import { join } from "node:path"
import { validPort } from "./port.ts"

const USUAL_PORT = "18771"
const MOST_ENTRIES = 128

const portOf = async (project: string, entry: string, processes: string): Promise<string> => {
  const owner = (await readFile(join(project, ".build", entry, "owner"), "utf8")).trim()
  if (!/^\d{1,9}$/.test(owner)) return ""
  const folder = await realpath(join(processes, owner, "cwd"))
  const args = (await readFile(join(processes, owner, "cmdline"), "utf8")).split("\0")
  const isServer =
    args.some((arg) => arg.endsWith("server/quarn/dev.ts")) && args.some((arg) => arg === "preview" || arg === "wasm")
  if (!isServer || folder !== (await realpath(project))) return ""
  const at = args.indexOf("--port")
  return at < 0 ? USUAL_PORT : (args[at + 1] ?? "")
}

/** The ports of the development servers that run for a project, as their tool notes them in its folder. */
export const discoverProjects = async (project: string, processes = "/proc"): Promise<ReadonlyArray<string>> => {
  const names = await readdir(join(project, ".build")).catch(() => [])
  const entries = names.filter((name) => /^dev-[\da-f]{18}$/.test(name)).slice(-MOST_ENTRIES)
  // A server that ended leaves its entry behind.
  const ports = await Promise.all(entries.map((entry) => portOf(project, entry, processes).catch(() => "")))
  return [...new Set(ports.filter(validPort))]
}
