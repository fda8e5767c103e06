import { execFile } from "node:child_process"
import { lstat, mkdir, open, rename, rm } from "node:fs/promises"
import { homedir } from "node:os"
import { dirname, join, parse, relative, resolve } from "node:path"
import { promisify } from "node:util"

const run = promisify(execFile)

interface Trash {
  readonly folder: string
  /** What its notes name files by: relative to the volume, but in the home trash. */
  readonly nameOf: (path: string) => string
}

const homeTrash = (): Trash => ({
  folder: join(process.env.XDG_DATA_HOME || join(homedir(), ".local/share"), "Trash"),
  nameOf: (path) => path,
})

/** The highest folder on the volume of a path. */
const volumeOf = async (path: string, device: number): Promise<string> => {
  const parent = dirname(path)
  const { dev } = await lstat(parent)
  return parent === path || dev !== device ? path : volumeOf(parent, device)
}

const volumeTrash = async (path: string): Promise<Trash> => {
  const { dev } = await lstat(dirname(path))
  const volume = await volumeOf(dirname(path), dev)
  return { folder: join(volume, `.Trash-${process.getuid?.()}`), nameOf: (file) => relative(volume, file) }
}

const noteOf = (name: string): string => {
  const path = name.split("/").map(encodeURIComponent).join("/")
  const [deleted] = new Date(Date.now() - new Date().getTimezoneOffset() * 60_000).toISOString().split(".")
  return `[Trash Info]\nPath=${path}\nDeletionDate=${deleted}\n`
}

/** Takes a name that the trash has free: the first to make the note owns it. The note tells the file's real name. */
const claimName = async ({ folder, nameOf }: Trash, path: string, attempt = 1): Promise<string> => {
  const { name, ext } = parse(path)
  // With its ending, the note's name would become too long for the disk.
  const stem = name.slice(0, 50).toWellFormed()
  const free = `${stem}${attempt === 1 ? "" : `.${attempt}`}${ext.slice(0, 10).toWellFormed()}`
  try {
    const note = await open(join(folder, "info", `${free}.trashinfo`), "wx", 0o600)
    await note.writeFile(noteOf(nameOf(path))).finally(() => note.close())
    return free
  } catch (cause) {
    if ((cause as NodeJS.ErrnoException).code !== "EEXIST") throw cause
    return claimName({ folder, nameOf }, path, attempt + 1)
  }
}

const moveInto = async (trash: Trash, path: string): Promise<void> => {
  for (const part of ["files", "info"]) await mkdir(join(trash.folder, part), { recursive: true, mode: 0o700 })
  const name = await claimName(trash, path)
  try {
    await rename(path, join(trash.folder, "files", name))
  } catch (cause) {
    await rm(join(trash.folder, "info", `${name}.trashinfo`))
    throw cause
  }
}

const FINDER = `on run {path}
  tell application "Finder" to delete (POSIX file path as alias)
end run`

const RECYCLE = `Add-Type -AssemblyName Microsoft.VisualBasic
[Microsoft.VisualBasic.FileIO.FileSystem]::DeleteFile($env:FERRUNE_PATH, "OnlyErrorDialogs", "SendToRecycleBin")`

/** Moves a file where the system keeps what was deleted. */
export const moveToTrash = async (file: string): Promise<void> => {
  const path = resolve(file)
  if (process.platform === "darwin") return void (await run("osascript", ["-e", FINDER, path]))
  if (process.platform === "win32") {
    const env = { ...process.env, FERRUNE_PATH: path }
    return void (await run("powershell.exe", ["-NoProfile", "-NonInteractive", "-Command", RECYCLE], { env }))
  }
  try {
    await moveInto(homeTrash(), path)
  } catch (cause) {
    if ((cause as NodeJS.ErrnoException).code !== "EXDEV") throw cause
    await moveInto(await volumeTrash(path), path)
  }
}
