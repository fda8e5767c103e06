import { mkdirSync } from "node:fs"
import { delimiter, join } from "node:path"
import { keepFile } from "../keep-file.ts"

/** Chromium hands some addresses of pages to other applications without a question; we open what the user allowed. */
const OPENERS = ["xdg-open", "xdg-email"]
/** Menu entries and icons for the interface's app are of no use, and making them is most of the first start. */
const INSTALLERS = ["xdg-desktop-menu", "xdg-icon-resource", "update-desktop-database"]

/** The search path on which Chromium finds empty programs in their place. */
export const withoutOpeners = (profileFolder: string, path = ""): string => {
  const folder = join(profileFolder, "openers")
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  for (const name of [...OPENERS, ...INSTALLERS]) keepFile(join(folder, name), "#!/bin/sh\n", 0o700)
  return [folder, path].join(delimiter)
}
