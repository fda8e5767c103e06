import { createHash } from "node:crypto"
import { existsSync, readdirSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { PAGES_FOLDER } from "./pages-folder.ts"

const digestOf = (name: string) =>
  createHash("sha256")
    .update(readFileSync(join(PAGES_FOLDER, name)))
    .digest("hex")

const names = existsSync(PAGES_FOLDER) ? readdirSync(PAGES_FOLDER).filter((name) => /\.(html|png)$/.test(name)) : []

/** What each file was when the main process was built; the bundled application has this table ready-made. */
export const PAGE_DIGESTS: Readonly<Record<string, string>> = Object.fromEntries(
  names.map((name) => [name, digestOf(name)]),
)
