import { existsSync, readdirSync, readFileSync, rmSync } from "node:fs"
import { join } from "node:path"
import { folderNamed, USER_FOLDERS } from "../../folders.ts"
import { keepFile } from "../keep-file.ts"

const entriesIn = (folder: string): ReadonlyArray<string> =>
  existsSync(folder) ? readdirSync(folder).filter((name) => name.endsWith(".desktop")) : []

const startsChromiumOn = (profileFolder: string, icon: string): boolean => {
  try {
    const text = readFileSync(icon, "utf8")
    const choice = `--user-data-dir=${profileFolder}`
    return text.includes(`"${choice}"`) || text.includes(` ${choice} `)
  } catch {
    // A link that leads nowhere.
    return false
  }
}

/**
 * As Chromium installs the interface's app it puts an icon on the desktop, which would start it without us and on our data. Until
 * then it is told of a desktop that doesn't exist, and the icons of earlier starts go.
 */
export const keepOffDesktop = (profileFolder: string, home: string, from: string, to: string): void => {
  const desktop = folderNamed("DESKTOP", home, from) ?? join(home, "Desktop")
  for (const icon of entriesIn(desktop).map((name) => join(desktop, name)))
    if (startsChromiumOn(profileFolder, icon)) rmSync(icon, { force: true })
  const own = join(from, USER_FOLDERS)
  const folders = existsSync(own) ? readFileSync(own, "utf8") : ""
  const isInstalled = existsSync(join(profileFolder, "Default", "Web Applications", "Manifest Resources"))
  const nowhere = isInstalled ? "" : `\nXDG_DESKTOP_DIR="${join(profileFolder, "no desktop")}"\n`
  keepFile(join(to, USER_FOLDERS), `${folders}${nowhere}`)
}
