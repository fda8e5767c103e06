import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  symlinkSync,
} from "node:fs"
import { dirname, join } from "node:path"
import { RESERVED_KEY_SETTINGS } from "../window/reserved-keys.ts"
import { keepFile } from "./keep-file.ts"

type Settings = { readonly [name: string]: Settings | string | number | boolean }

const settingsFor = (origin: string): Settings => ({
  profile: {
    // Sites may keep their logins in frames, as everywhere; controlled frames start without.
    cookie_controls_mode: 0,
    password_manager_enabled: false,
    content_settings: { exceptions: { pointer_lock: { [`${origin},*`]: { setting: 1 } } } },
  },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  extensions: { commands: RESERVED_KEY_SETTINGS },
  translate: { enabled: false },
  download: { prompt_for_download: false },
})

const merge = (into: Record<string, unknown>, settings: Settings): Record<string, unknown> => {
  for (const [name, value] of Object.entries(settings)) {
    const known = into[name]
    const isGroup = typeof known === "object" && known !== null && !Array.isArray(known)
    into[name] = typeof value === "object" ? merge(isGroup ? (known as Record<string, unknown>) : {}, value) : value
  }
  return into
}

const readSettings = (path: string): Record<string, unknown> => {
  try {
    return JSON.parse(readFileSync(path, "utf8")) as Record<string, unknown>
  } catch {
    // There is none yet, or Chromium couldn't use it either.
    return {}
  }
}

/** What Chromium must be told before it starts. */
export const writePreferences = (profileFolder: string, origin: string): void => {
  const folder = join(profileFolder, "Default")
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const path = join(folder, "Preferences")
  const settings = readSettings(path)
  const before = JSON.stringify(settings)
  // The first window would be maximised whenever the last one was, and have no size to go back to.
  delete (settings.browser as Record<string, unknown> | undefined)?.app_window_placement
  const after = JSON.stringify(merge(settings, settingsFor(origin)))
  if (after !== before) keepFile(path, after)
}

/** Here Chromium notes the address and name of every download, those of in-memory partitions too. */
const NOTES = ["History", "History-journal", "shared_proto_db"]
const MEMORY_FOLDER = "ferrune-browser-"

const targetOf = (link: string): string | undefined => {
  try {
    return readlinkSync(link)
  } catch {
    return undefined
  }
}

const isRunning = (pid: number): boolean => {
  try {
    return process.kill(pid, 0)
  } catch (cause) {
    return (cause as NodeJS.ErrnoException).code === "EPERM"
  }
}

/** A main process that was killed could not forget anything. */
const forgetOthers = (root: string): void => {
  for (const name of readdirSync(root)) {
    const pid = name.startsWith(MEMORY_FOLDER) ? Number.parseInt(name.slice(MEMORY_FOLDER.length), 10) : process.pid
    if (!isRunning(pid)) rmSync(join(root, name), { recursive: true, force: true })
  }
}

/** Keeps those notes in memory alone, where the system has a folder for it. Gives what forgets them. */
export const keepNotesInMemory = (profileFolder: string): (() => void) => {
  const folder = join(profileFolder, "Default")
  const forget = () => {
    for (const name of NOTES) {
      const path = join(folder, name)
      const memory = dirname(targetOf(path) ?? "")
      if (memory.includes(MEMORY_FOLDER)) rmSync(memory, { recursive: true, force: true })
      rmSync(path, { recursive: true, force: true })
    }
  }
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  forget()
  const root = [process.env.XDG_RUNTIME_DIR, "/dev/shm"].find((path) => path && existsSync(path))
  if (root === undefined) return forget
  forgetOthers(root)
  const memory = mkdtempSync(join(root, `${MEMORY_FOLDER}${process.pid}-`))
  mkdirSync(join(memory, "shared_proto_db"), { mode: 0o700 })
  for (const name of ["History", "shared_proto_db"]) symlinkSync(join(memory, name), join(folder, name))
  return forget
}
