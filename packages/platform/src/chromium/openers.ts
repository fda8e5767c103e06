import { mkdirSync } from "node:fs"
import { delimiter, join } from "node:path"
import { keepFile } from "./keep-file.ts"

/**
 * Chromium hands some addresses of pages to other applications without asking anybody. It finds only these empty programs
 * for it, and we open what the user allowed.
 */
export const withoutOpeners = (profileFolder: string, path = ""): string => {
  const folder = join(profileFolder, "openers")
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  for (const name of ["xdg-open", "xdg-email"]) keepFile(join(folder, name), "#!/bin/sh\n", 0o700)
  return [folder, path].join(delimiter)
}
