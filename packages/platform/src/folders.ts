import { readFileSync } from "node:fs"
import { homedir, tmpdir } from "node:os"
import { join, resolve } from "node:path"

export type FolderName = "userData" | "downloads" | "logs" | "home" | "temp"

/** What people call differently in each language. */
export const USER_FOLDERS = "user-dirs.dirs"

/** Where the person's desktop keeps such a folder, if it says so. */
export const folderNamed = (name: "DESKTOP" | "DOWNLOAD", home: string, configFolder: string): string | undefined => {
  try {
    const settings = readFileSync(join(configFolder, USER_FOLDERS), "utf8")
    const folder = new RegExp(`^XDG_${name}_DIR="(.+)"$`, "m").exec(settings)?.[1]
    return folder && resolve(folder.replace(/^\$HOME/, home))
  } catch {
    // Few systems without a desktop have this file.
    return undefined
  }
}

const downloadsFolder = (home: string, configFolder: string): string => {
  const chosen = folderNamed("DOWNLOAD", home, configFolder)
  // A desktop without such a folder names the home itself, where a file can be one that programs start from.
  return chosen && chosen !== resolve(home) ? chosen : join(home, "Downloads")
}

/** The standard folders of an application; `userData` is its own. */
export const standardFolders = (application: string): Record<FolderName, string> => {
  const home = homedir()
  const configFolder = process.env.XDG_CONFIG_HOME || join(home, ".config")
  const userData = join(configFolder, application)
  return {
    userData,
    logs: join(userData, "logs"),
    downloads: downloadsFolder(home, configFolder),
    home,
    temp: tmpdir(),
  }
}
