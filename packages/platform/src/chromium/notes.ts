import { existsSync, mkdirSync, mkdtempSync, readdirSync, readlinkSync, rmSync, symlinkSync } from "node:fs"
import { dirname, join } from "node:path"
import { isRunning } from "../processes.ts"

/** Here Chromium notes every download, and every page that has an icon, those of in-memory partitions too. */
const NOTES = ["History", "Favicons", "shared_proto_db"]
const JOURNALS = ["History-journal", "Favicons-journal"]
const MEMORY_FOLDER = "ferrune-browser-"

const targetOf = (link: string): string | undefined => {
  try {
    return readlinkSync(link)
  } catch {
    return undefined
  }
}

/** A main process that was killed could not forget anything. */
const forgetOthers = (root: string): void => {
  for (const name of readdirSync(root)) {
    const pid = name.startsWith(MEMORY_FOLDER) ? Number.parseInt(name.slice(MEMORY_FOLDER.length), 10) : process.pid
    if (!isRunning(pid)) rmSync(join(root, name), { recursive: true, force: true })
  }
}

const foldersIn = (folder: string): ReadonlyArray<string> =>
  (existsSync(folder) ? readdirSync(folder, { withFileTypes: true }) : [])
    .filter((entry) => entry.isDirectory())
    .map(({ name }) => join(folder, name))

/** An in-memory partition gets a folder all the same, for what the graphics processor has compiled. */
const forgetShaders = (folder: string): void => {
  for (const partition of foldersIn(join(folder, "Storage", "ext")).flatMap(foldersIn)) {
    const names = readdirSync(partition)
    const holdsShadersAlone = names.includes("GPUCache") && names.every((name) => /^(GPU|Dawn\w+)Cache$/.test(name))
    if (holdsShadersAlone) rmSync(partition, { recursive: true, force: true })
  }
}

/** Keeps those notes in memory alone, where the system has a folder for it. Gives what forgets them. */
export const keepNotesInMemory = (profileFolder: string): (() => void) => {
  const folder = join(profileFolder, "Default")
  const forget = () => {
    for (const name of [...NOTES, ...JOURNALS]) {
      const path = join(folder, name)
      const memory = dirname(targetOf(path) ?? "")
      if (memory.includes(MEMORY_FOLDER)) rmSync(memory, { recursive: true, force: true })
      rmSync(path, { recursive: true, force: true })
    }
    forgetShaders(folder)
  }
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  forget()
  const root = [process.env.XDG_RUNTIME_DIR, "/dev/shm"].find((path) => path && existsSync(path))
  if (root === undefined) return forget
  forgetOthers(root)
  const memory = mkdtempSync(join(root, `${MEMORY_FOLDER}${process.pid}-`))
  mkdirSync(join(memory, "shared_proto_db"), { mode: 0o700 })
  for (const name of NOTES) symlinkSync(join(memory, name), join(folder, name))
  return forget
}
