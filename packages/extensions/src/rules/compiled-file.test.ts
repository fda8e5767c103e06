import { mkdtempSync, readFileSync, rmSync, truncateSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test, vi } from "vitest"
import { compiledIn } from "./compiled-file.ts"

test("rules are compiled once for each state, anew when their file is cut off, and given as they are without a folder", async () => {
  const folder = mkdtempSync(join(tmpdir(), "ferrune-rules-"))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const compile = vi.fn(async () => '{"text":""}')
  const compiled = await compiledIn(folder, "first", compile)
  const { file } = compiled as { file: string }
  expect(await compiledIn(folder, "first", compile)).toEqual({ file })
  expect(compile).toHaveBeenCalledTimes(1)
  // What is left is `{"tex`, which lacks the closing brace, so the file is written again.
  truncateSync(file, 5)
  await compiledIn(folder, "first", compile)
  expect(readFileSync(file, "utf8")).toBe('{"text":""}')
  expect(await compiledIn(folder, "second", compile)).not.toEqual({ file })
  // Writing into a folder that doesn't exist fails with a warning, which is expected here.
  vi.spyOn(console, "warn").mockImplementation(() => {})
  expect(await compiledIn(join(folder, "missing"), "first", compile)).toEqual({ text: '{"text":""}' })
})
