import { existsSync, lstatSync, mkdirSync, readdirSync, rmSync, symlinkSync } from "node:fs"
import { join } from "node:path"
import { userFolders } from "./user-folders.ts"

const FOLDER = "NativeMessagingHosts"

const filesIn = (folder: string): ReadonlyArray<string> =>
  existsSync(folder) ? readdirSync(folder).filter((name) => name.endsWith(".json")) : []

/**
 * Programs that talk with extensions register for all users, or in the folder of the user's own Chromium. Ours looks into its own,
 * and a registration that lies there itself comes first.
 */
export const shareNativeHosts = (profileFolder: string): void => {
  const own = join(profileFolder, FOLDER)
  try {
    const isLeft = (name: string) => lstatSync(join(own, name)).isSymbolicLink() && !existsSync(join(own, name))
    for (const name of filesIn(own).filter(isLeft)) rmSync(join(own, name))
    const known = new Set(filesIn(own))
    for (const folder of userFolders().map((one) => join(one, FOLDER))) {
      for (const name of filesIn(folder).filter((one) => !known.has(one))) {
        mkdirSync(own, { recursive: true, mode: 0o700 })
        symlinkSync(join(folder, name), join(own, name))
        known.add(name)
      }
    }
  } catch (cause) {
    console.error("Programs that registered with Chromium are not all found", cause)
  }
}
