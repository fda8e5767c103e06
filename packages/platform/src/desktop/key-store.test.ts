/*
 * Runs KeyStore against a shell script named secret-tool, which comes first in PATH and keeps its
 * state in the test's own folder. The file `kept` holds the stored key, and the presence of
 * `locked` makes lookups fail. Opening the store again in the same folder plays a restart of the
 * application.
 */
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { KeyStore } from "./key-store.ts"

/** Keeps its one secret in a file beside it, and shows it only while it is unlocked. */
const TOOL = `#!/bin/sh
cd "$(dirname "$0")"
case "$1" in
  search) [ ! -e kept ] || echo "label = Test" ;;
  lookup) [ ! -e locked ] && cat kept ;;
  store) cat > kept ;;
esac
`

let folder: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "key-store-"))
  writeFileSync(join(folder, "secret-tool"), TOOL)
  chmodSync(join(folder, "secret-tool"), 0o700)
  // The system's folders stay in the path because the script itself needs dirname and cat.
  vi.stubEnv("PATH", `${folder}:/usr/bin:/bin`)
})

afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})

const open = () => KeyStore.open("test", "Test")

test.runIf(process.platform === "linux")(
  "what is protected can be read after a restart, and only unchanged",
  async () => {
    const sealed = (await open())?.protect("a sécret") ?? new Uint8Array()
    expect(Buffer.from(sealed).includes("cret")).toBe(false)
    expect((await open())?.unlock(sealed)).toBe("a sécret")
    // Flips one bit in the last byte, which belongs to the encrypted text. The key is still the
    // right one, so it is the authentication tag that no longer matches.
    sealed[sealed.length - 1]! ^= 1
    const store = await open()
    expect(() => store?.unlock(sealed)).toThrow()
  },
)

test.runIf(process.platform === "linux")("a key that stays locked is not replaced", async () => {
  await open()
  const key = readFileSync(join(folder, "kept"), "utf8")
  // From here on, search still finds the entry while lookup fails, which is what sets a locked key
  // apart from a missing one.
  writeFileSync(join(folder, "locked"), "")
  expect(await open()).toBeUndefined()
  expect(readFileSync(join(folder, "kept"), "utf8")).toBe(key)
})

test("without a key store of the system there is none", async () => {
  rmSync(join(folder, "secret-tool"))
  // Or the test would write to the key store of the user who runs it.
  vi.stubEnv("PATH", folder)
  expect(await open()).toBeUndefined()
})
