import { existsSync, lstatSync, realpathSync } from "node:fs"
import { join } from "node:path"
import { HEADER, VAULT } from "./files.ts"

export interface DropboxFolder {
  readonly parent: string
  readonly mode: "Create" | "Join"
}

const OUR_FOLDER = join("Dropbox", "Ferrune Browser")

const isRealFolder = (path: string) => realpathSync(path) === path && lstatSync(path).isDirectory()

/** The folder that the user made for us in their Dropbox, and what can be done with it. */
export const dropboxFolder = (home: string, platform: NodeJS.Platform): DropboxFolder | undefined => {
  const managed = join(home, "Library", "CloudStorage", OUR_FOLDER)
  const parent = platform === "darwin" && existsSync(managed) ? managed : join(home, OUR_FOLDER)
  const vault = join(parent, VAULT)
  try {
    if (!isRealFolder(parent)) return undefined
    if (lstatSync(vault, { throwIfNoEntry: false }) === undefined) return { parent, mode: "Create" }
    return isRealFolder(vault) && lstatSync(join(vault, HEADER)).isFile() ? { parent, mode: "Join" } : undefined
  } catch {
    // Most people have no such folder.
    return undefined
  }
}
