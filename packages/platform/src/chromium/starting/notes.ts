import {
  copyFileSync,
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readlinkSync,
  rmSync,
  symlinkSync,
} from "node:fs"
import { dirname, join } from "node:path"
import { isRunning } from "../../processes.ts"

/** Sites know cameras and microphones again by what is in there. */
const DEVICES = "MediaDeviceSalts"
/** Here Chromium notes every download, and every page that has an icon, those of in-memory partitions too. */
const NOTES = ["History", "Favicons", DEVICES, "shared_proto_db"]
/** Digests of the sites whose pages were closed, private ones too. Chromium takes them out of any link. */
const DIGESTS = "Site Characteristics Database"
const OTHERS = ["History-journal", "Favicons-journal", `${DEVICES}-journal`, DIGESTS]
const MEMORY_FOLDER = "ferrune-browser-"

const targetOf = (link: string): string | undefined => {
  try {
    return readlinkSync(link)
  } catch {
    return undefined
  }
}

const isOwn = (path: string): boolean => lstatSync(path, { throwIfNoEntry: false })?.uid === process.getuid?.()

/** A main process that was killed could not forget anything. Other users' may lie there too. */
const forgetOthers = (root: string): void => {
  for (const name of readdirSync(root)) {
    const pid = name.startsWith(MEMORY_FOLDER) ? Number.parseInt(name.slice(MEMORY_FOLDER.length), 10) : process.pid
    if (!isRunning(pid) && isOwn(join(root, name))) rmSync(join(root, name), { recursive: true, force: true })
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

const linkToMemory = (folder: string): void => {
  const root = [process.env.XDG_RUNTIME_DIR, "/dev/shm"].find((path) => path && existsSync(path))
  if (root === undefined) return
  forgetOthers(root)
  const memory = mkdtempSync(join(root, `${MEMORY_FOLDER}${process.pid}-`))
  mkdirSync(join(memory, "shared_proto_db"), { mode: 0o700 })
  for (const name of NOTES) symlinkSync(join(memory, name), join(folder, name))
}

const copy = (from: string, to: string): void => {
  if (existsSync(from)) copyFileSync(from, to)
}

export const forgetDevices = (profileFolder: string): void => rmSync(join(profileFolder, DEVICES), { force: true })

/** Chromium goes on with the files that it has open, where nobody finds them. */
export const forgetDigests = (profileFolder: string): void =>
  rmSync(join(profileFolder, "Default", DIGESTS), { recursive: true, force: true })

/**
 * Keeps those notes in memory alone, where the system has a folder for it. Gives what forgets them: the next run knows the devices as
 * they are now, or as this one found them.
 */
export const keepNotesInMemory = (profileFolder: string): ((keepsDevices: boolean) => void) => {
  const folder = join(profileFolder, "Default")
  const [devices, kept] = [join(folder, DEVICES), join(profileFolder, DEVICES)]
  const forget = () => {
    for (const name of [...NOTES, ...OTHERS]) {
      const path = join(folder, name)
      const memory = dirname(targetOf(path) ?? "")
      if (memory.includes(MEMORY_FOLDER)) rmSync(memory, { recursive: true, force: true })
      rmSync(path, { recursive: true, force: true })
    }
    forgetShaders(folder)
  }
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  forget()
  linkToMemory(folder)
  copy(kept, devices)
  return (keepsDevices) => {
    if (keepsDevices) copy(devices, kept)
    forget()
  }
}
