import { mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs"
import { dirname, join } from "node:path"

/** How the browser is started: a program, its arguments, and what they need in the environment. */
export interface Launcher {
  readonly command: ReadonlyArray<string>
  readonly environment: Readonly<Record<string, string>>
  readonly icon: string
}

/** By this line an entry is known as one that we wrote. */
const OURS = "X-Ferrune-Links=true"

const PLAIN = /^[\w@+=:,./-]+$/

/**
 * An argument as the Exec key wants it: its own quoting, inside the quoting of the file's strings. Plain ones stay bare,
 * since not every program that reads these files understands quotes.
 */
const argument = (text: string): string =>
  PLAIN.test(text) ? text : `"${text.replace(/["`$\\]/g, "\\$&").replaceAll("%", "%%")}"`.replaceAll("\\", "\\\\")

/** Where one of these is missing, the desktop's tool adds it, and waits four seconds each time. */
const TYPES = [
  "text/html",
  "application/xhtml+xml",
  ...["http", "https", "about", "unknown"].map((name) => `x-scheme-handler/${name}`),
]

export const desktopEntryOf = ({ command, environment, icon }: Launcher): string => {
  const settings = Object.entries(environment).map(([name, value]) => `${name}=${value}`)
  const line = ["env", ...settings, ...command].map(argument).join(" ")
  return `[Desktop Entry]
Type=Application
Version=1.0
Name=Ferrune Browser
GenericName=Web Browser
Exec=${line} %U
Icon=${icon}
Terminal=false
Categories=Network;WebBrowser;
MimeType=${TYPES.join(";")};
StartupWMClass=ferrune-browser
${OURS}
`
}

export const entryPath = (dataHome: string, name: string): string => join(dataHome, "applications", name)

const textOf = (path: string): string | undefined => {
  try {
    return readFileSync(path, "utf8")
  } catch {
    // Most names have no entry.
    return undefined
  }
}

/** Whether an entry is there that starts something else. */
export const startsOther = (path: string): boolean => textOf(path)?.includes("Ferrune") === false

/** Whether an entry is there that we didn't write, such as a package's. */
export const isForeign = (path: string): boolean => textOf(path)?.includes(OURS) === false

export const writeEntry = (path: string, entry: string): void => {
  mkdirSync(dirname(path), { recursive: true })
  // Plasma reads entries anew only once their folder has changed, which writing over a file doesn't do.
  const next = `${path}.next`
  writeFileSync(next, entry)
  renameSync(next, path)
}

/** Lets an entry of ours lead here again, as after the project was moved. One that opens other data stays. */
export const renewEntry = (path: string, launcher: Launcher): void => {
  const known = textOf(path)
  const entry = desktopEntryOf(launcher)
  if (!known?.includes(OURS) || known === entry) return
  const folder = launcher.environment.VESK_PROFILE_DIR
  const setting = folder === undefined ? "" : argument(`VESK_PROFILE_DIR=${folder}`)
  if (setting === "" ? !known.includes("VESK_PROFILE_DIR=") : known.includes(` ${setting} `)) writeEntry(path, entry)
}
