import { join } from "node:path"
import { Effect } from "effect"
import { savedArchive } from "../storage/archive.ts"
import { savedClosedTabs, savedHistory, savedTabs } from "../storage/saved-tabs.ts"
import type { Storage } from "../storage/storage.ts"

const FILES = [savedTabs.name, savedClosedTabs.name, savedHistory.name, savedArchive.name, "pinned-recovery.json"]

/** In an address, or in one that stands in for a title and so begins with the name. */
const PASSWORDS = /("(?:view-source:)?https?:\/\/)[^\s"/?#\\]*@|("title":")[^\s"/?#\\:@]+:[^\s"/?#\\@]*@(?=[^\s"]*")/gi

/** Earlier versions kept those of pages' addresses with their icons and titles: they go from all files, copies included. */
export const forgetPasswords = Effect.fnUntraced(function* (
  storage: Pick<Storage["Service"], "list" | "read" | "write">,
  dir: string,
) {
  const names = (yield* storage.list(dir)).filter((entry) => FILES.some((name) => entry.startsWith(name)))
  const clean = Effect.fnUntraced(function* (file: string) {
    const text = yield* storage.read(file)
    const kept = text?.replace(PASSWORDS, "$1$2")
    if (kept !== undefined && kept !== text) yield* storage.write(file, kept)
  })
  yield* Effect.forEach(names, (name) => clean(join(dir, name)), { concurrency: "unbounded", discard: true })
})
