/*
 * Runs shareCapture with a small shell script as the uploading tool, and checks what the script
 * receives and which printed addresses are accepted. The tests rewrite the same script in one
 * shared folder, so they must run one after another.
 */
import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { Effect } from "effect"
import sharp from "sharp"
import { afterAll, expect, test } from "vitest"
import { shareCapture } from "./capture-sharing.ts"

const folder = mkdtempSync(join(tmpdir(), "ferrune-share-"))
afterAll(() => rmSync(folder, { recursive: true }))

const tool = join(folder, "tool")
/** Notes the mode and place of what it gets, and prints the address. */
const prints = (address: string) => {
  // The tool is called with "upload" and the file, so $2 is the picture. The file "heard" gets its
  // mode on the first line and its path on the second.
  writeFileSync(
    tool,
    `#!/bin/sh\nstat -c '%a' "$2" > "${folder}/heard"\necho "$2" >> "${folder}/heard"\necho "${address}"\n`,
  )
  chmodSync(tool, 0o755)
}

/**
 * The answer is the index of the pressed button: 0 declines and 1 publishes. Errors become
 * "failed", apart from the empty text of a refusal.
 */
const share = async (answer: number, png?: Uint8Array) => {
  const picture =
    png ??
    (await sharp({ create: { width: 2, height: 2, channels: 3, background: "red" } })
      .png()
      .toBuffer())
  const task = shareCapture({ tool, host: "share.example", ask: () => Effect.succeed(answer) }, picture)
  return Effect.runPromise(Effect.catch(task, () => Effect.succeed("failed")))
}

test("a picture is published once the user agrees, and leaves nothing behind", async () => {
  prints("https://share.example/aB3_-")
  expect(await share(0)).toBe("")
  // Without this file the tool was never started.
  expect(existsSync(join(folder, "heard"))).toBe(false)
  expect(await share(1)).toBe("https://share.example/aB3_-")
  const [mode, file = ""] = readFileSync(join(folder, "heard"), "utf8").split("\n")
  // Only the owner could read the picture, and its folder is gone once the upload's scope has
  // closed.
  expect([mode, existsSync(dirname(file))]).toEqual(["600", false])
  expect(await share(1, Buffer.from("no picture"))).toBe("failed")
})

// Each row breaks one rule: the protocol, the host, a single path segment, no query.
test.each([
  "http://share.example/a",
  "https://other.example/a",
  "https://share.example/a/b",
  "https://share.example/a?b",
])("%s is no public address", async (address) => {
  prints(address)
  expect(await share(1)).toBe("failed")
})
