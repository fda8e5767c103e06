import { homedir } from "node:os"
import { join } from "node:path"

/** Where the user's own Chromium keeps what it has, if there is one. */
export const userFolders = (): ReadonlyArray<string> => {
  const config = process.env.XDG_CONFIG_HOME || join(homedir(), ".config")
  return ["chromium", "google-chrome"].map((name) => join(config, name))
}
