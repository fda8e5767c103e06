import { readFile, stat, writeFile } from "node:fs/promises"
import type { FilePicker } from "@ferrune/engine"
import { Effect } from "effect"

const MOST_BYTES = 32_000
const FILTER = { name: "Ferrune", extensions: ["json"] }

interface BackupOptions {
  readonly now: () => number
  /** Asks where to put a new file; nothing when the user cancels. */
  readonly chooseNewFile: (
    title: string,
    name: string,
    filter: FilePicker["filter"],
  ) => Effect.Effect<string | undefined, unknown>
  readonly written: (file: string) => void
  readonly pickFile: (picker: FilePicker) => Effect.Effect<string | undefined>
}

/** Copies of what the workspace tools keep in the interface, in files that the user chooses. */
export const makeBackups = ({ now, chooseNewFile, written, pickFile }: BackupOptions) => ({
  /** Whether the text was written. It never replaces a file. */
  backup: Effect.fnUntraced(function* (text: string) {
    // A longer one could not be read again.
    if (Buffer.byteLength(text) > MOST_BYTES) return yield* Effect.fail(new Error("The backup is too long"))
    const file = yield* chooseNewFile("Sauvegarde locale · domaines et onglets", `Ferrune-${now()}.json`, FILTER)
    if (file === undefined) return false
    yield* Effect.tryPromise(() => writeFile(file, text, { flag: "wx", mode: 0o600 }))
    written(file)
    return true
  }),

  /** The text of a backup, or the empty text when the user cancels. */
  restore: Effect.gen(function* () {
    const title = "Lire une sauvegarde Ferrune"
    const file = yield* pickFile({ title, message: "", button: "Ouvrir", filter: FILTER })
    if (file === undefined) return ""
    const found = yield* Effect.tryPromise(() => stat(file))
    if (!found.isFile() || found.size > MOST_BYTES) return yield* Effect.fail(new Error("Invalid file"))
    return yield* Effect.tryPromise(() => readFile(file, "utf8"))
  }),
})
