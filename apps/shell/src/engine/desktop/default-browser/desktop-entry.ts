import { mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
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
MimeType=text/html;application/xhtml+xml;x-scheme-handler/http;x-scheme-handler/https;
StartupWMClass=ferrune-browser
${OURS}
`
}

export const entryPath = (dataHome: string, name: string): string => join(dataHome, "applications", name)

/** Whether an entry is there that we wrote; nothing when there is none. */
const isOurs = (path: string): boolean | undefined => {
  try {
    return readFileSync(path, "utf8").includes(OURS)
  } catch {
    return undefined
  }
}

/** One that we didn't write, such as a package's, starts the browser too and stays. */
export const writeEntry = (path: string, entry: string): void => {
  if (isOurs(path) === false) return
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, entry)
}

/** Takes away an entry that we wrote, and no other. */
export const removeEntry = (path: string): void => {
  if (isOurs(path)) rmSync(path, { force: true })
}
