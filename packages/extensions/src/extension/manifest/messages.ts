import { readFileSync } from "node:fs"
import { join } from "node:path"
import type { ReadMessages } from "./display-name.ts"

/** Reads the translated texts of the extension in this folder. */
export const readMessagesIn =
  (folder: string): ReadMessages =>
  (locale) => {
    if (!/^[\w-]+$/.test(locale)) return undefined
    try {
      return readFileSync(join(folder, "_locales", locale, "messages.json"), "utf8")
    } catch {
      return undefined
    }
  }
