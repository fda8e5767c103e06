/*
 * Runs the security key prompt against small shell scripts in place of the helper program, so real
 * processes, pipes and exit codes take part. Runners from one `keysWith` call compete for the same
 * keys.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, expect, test } from "vitest"
import { promptWith, securityKeys } from "./host.ts"

const folder = mkdtempSync(join(tmpdir(), "ferrune-keys-"))
afterAll(() => rmSync(folder, { recursive: true }))

/** The user's keys, behind a program with this script. */
const keysWith = (script: string) => {
  const helper = join(folder, `helper-${script.length}`)
  writeFileSync(helper, `#!/bin/sh\n${script}\n`, { mode: 0o755 })
  return securityKeys(promptWith(helper))
}

const ORIGIN = "https://example.com"
/**
 * The longest request that is passed on; one more character is refused.
 */
const LONGEST = "x".repeat(256 * 1024)

// The 45 in the fourth row is the JSON around the request: 19 characters of origin and 26 of names
// and punctuation.
test.each([
  ["is given the origin and the request", "cat", ORIGIN, "{}", `{"origin":"${ORIGIN}","request":"{}"}`],
  ["is heard without the white space", "cat > /dev/null; echo ' \"native\" '", ORIGIN, "{}", '"native"'],
  ["may fail", "cat > /dev/null; echo '{}'; exit 1", ORIGIN, "{}", "null"],
  ["gets long requests whole", "wc -c", ORIGIN, LONGEST, `${LONGEST.length + 45}`],
  ["never sees what is too long", "echo '{}'", ORIGIN, `${LONGEST}x`, "null"],
  ["never sees an address", "echo '{}'", `${ORIGIN}/`, "{}", "null"],
  ["never sees a plain site", "echo '{}'", "http://example.com", "{}", "null"],
])("the program for security keys %s", async (_, script, origin, request, expected) => {
  expect(await keysWith(script)().request(origin, request)).toBe(expected)
})

test("one page at a time gets to the keys, and the next as soon as that one lets go", async () => {
  const makeRunner = keysWith(`case "$(cat)" in *touch*) exec sleep 60;; *) echo '{}';; esac`)
  const [first, second] = [makeRunner(), makeRunner()]
  // Not awaited, because the keys must still be taken when the second page asks.
  const asked = first.request(ORIGIN, "touch")
  expect(await second.request(ORIGIN, "{}")).toBe("null")
  // The second page has nothing under way, so this leaves the first page's hold alone.
  second.cancel()
  expect(await first.request(ORIGIN, "")).toBe("null")
  expect(await asked).toBe("null")
  expect(await second.request(ORIGIN, "{}")).toBe("{}")
})
