/*
 * Checks that the question whether an extension listens stays open across turns until its worker
 * reports an empty list, so that a late listener still counts.
 */
import { setImmediate } from "node:timers/promises"
import { expect, test } from "vitest"
import type { Hub } from "./hub.ts"
import type { KeptState } from "./kept-state.ts"
import { LoadedExtension } from "./loaded-extension.ts"

test("a message waits for the listener that a worker adds last", async () => {
  const manifest = { manifest_version: 3, name: "Late", version: "1.0", background: { service_worker: "worker.js" } }
  const place = { id: "late", nativeId: "late", key: "", copy: "", folder: "/nowhere", manifest, locale: "en" }
  const extension = new LoadedExtension(place, {} as KeptState, {} as Hub)
  const isHeard = extension.hears("runtime.onMessage")
  extension.listen(["tabs.onRemoved"])
  await setImmediate()
  extension.listen(["runtime.onMessage"])
  // The empty list settles the first run here; loaded(), whose timer could also settle it, isn't
  // called.
  extension.listen([])
  expect(await isHeard).toBe(true)
})
