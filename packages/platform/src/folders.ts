import { readFileSync } from "node:fs"
import { homedir, tmpdir } from "node:os"
import { join, resolve } from "node:path"

export type FolderName = "userData" | "downloads" | "logs" | "home" | "temp"

/** Where the person's desktop keeps downloads; its name follows their language. */
const downloadsFolder = (home: string, configFolder: string): string => {
  try {
    const settings = readFileSync(join(configFolder, "user-dirs.dirs"), "utf8")
    const [, folder] = /^XDG_DOWNLOAD_DIR="(.+)"$/m.exec(settings) ?? []
    const chosen = folder && resolve(folder.replace(/^\$HOME/, home))
    // A desktop without such a folder names the home itself, where a file can be one that programs start from.
    if (chosen && chosen !== resolve(home)) return chosen
  } catch {
    // Few systems without a desktop have this file.
  }
  return join(home, "Downloads")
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
