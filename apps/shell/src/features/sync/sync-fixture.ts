import { mkdirSync, mkdtempSync, realpathSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { DEFAULT_PROFILE_ID, FolderId } from "@ferrune/protocol"
import { onTestFinished } from "vitest"
import type { ItemOf } from "./items.ts"
import type { KeyKeeper } from "./sync-host.ts"

export const PASSPHRASE = "correct horse battery"

export const keeper: KeyKeeper = {
  protect: async (text) => Buffer.from(text).reverse(),
  unlock: async (bytes) => Buffer.from(bytes).reverse().toString(),
}

/** Makes folders that are gone when the test ends. */
export const folders = (): ((name: string) => string) => {
  const all = realpathSync(mkdtempSync(join(tmpdir(), "sync-")))
  onTestFinished(() => rmSync(all, { recursive: true }))
  return (name) => {
    mkdirSync(join(all, name), { recursive: true })
    return join(all, name)
  }
}

const profile = DEFAULT_PROFILE_ID

export const uuid = (digit: number): string => `0000000${digit}-0000-4000-8000-000000000000`

export const pin = (digit: number, url = `https://example.com/${digit}`): ItemOf<"Pin"> => ({
  _tag: "Pin",
  profile,
  id: uuid(digit),
  url,
  name: null,
})

export const folder = (id: string): ItemOf<"Folder"> => ({
  _tag: "Folder",
  profile,
  id: FolderId.make(id),
  name: id,
  collapsed: false,
})

export const position = (id: string, at: number, parent: string | null = null): ItemOf<"Position"> => ({
  _tag: "Position",
  profile,
  id,
  parent: parent === null ? null : FolderId.make(parent),
  at,
})
