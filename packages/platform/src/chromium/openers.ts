import { mkdirSync, writeFileSync } from "node:fs"
import { delimiter, join } from "node:path"

/**
 * Chromium hands some addresses of pages to other applications without asking anybody. It finds only these empty programs
 * for it, and we open what the user allowed.
 */
export const withoutOpeners = (profileFolder: string, path = ""): string => {
  const folder = join(profileFolder, "openers")
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  for (const name of ["xdg-open", "xdg-email"]) writeFileSync(join(folder, name), "#!/bin/sh\n", { mode: 0o700 })
  return [folder, path].join(delimiter)
}
