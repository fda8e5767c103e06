/*
 * Drives `CommandKeys` through one change of page, with a hub whose delivery the test holds back
 * and a `press` that records whether each key counted as late.
 */
import { mkdtempSync, readFileSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test, vi } from "vitest"
import { CommandKeys } from "./command-keys.ts"
import type { LoadedExtension } from "./loaded-extension.ts"
import { nativeIdentity } from "./manifest/identity.ts"

test("keys that were heard before the news of another page are late", async () => {
  const folder = mkdtempSync(join(tmpdir(), "ferrune-keys-"))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const news = Promise.withResolvers<undefined>()
  const press = vi.fn()
  const loaded: Array<{ readonly commands: object }> = []
  const keys = new CommandKeys({
    folder,
    hub: { send: () => news.promise } as never,
    load: async (path) => {
      loaded.push(JSON.parse(readFileSync(join(path, "manifest.json"), "utf8")))
      return ""
    },
    unload: async () => {},
    isAwake: async () => true,
    isUsed: () => true,
    press,
  })
  const manifest = { commands: { look: { suggested_key: "Alt+R" }, other: {} } }
  const extension = { id: "clipper", name: "Clipper", manifest } as unknown as LoadedExtension
  // Two profiles run it.
  await Promise.all([keys.take(extension), keys.take(extension)])
  // One entry, although `take` ran twice: the first call registers its commands before it awaits
  // anything, so the second finds them and returns. The plain string became `default`.
  expect(loaded).toMatchObject([{ commands: { look: { suggested_key: { default: "Alt+R" } } } }])
  const { id } = nativeIdentity("clipper", "keys", undefined)

  // No turn yet, so this press is on time. After `turn` the next one is late, because the news is
  // still undelivered.
  keys.hear(id, "pressed", ["look"])
  keys.turn()
  await Promise.resolve()
  keys.hear(id, "pressed", ["look"])
  news.resolve(undefined)
  // Each retry records another press, which is why the check below looks at the first two calls
  // only.
  await vi.waitFor(() => {
    keys.hear(id, "pressed", ["look"])
    expect(press).toHaveBeenLastCalledWith("clipper", "look", false)
  })
  expect(press.mock.calls.slice(0, 2)).toEqual([
    ["clipper", "look", false],
    ["clipper", "look", true],
  ])
  // An id that belongs to no taker is left for others to handle.
  expect(keys.hear("another", "pressed", ["look"])).toBe(false)
})
