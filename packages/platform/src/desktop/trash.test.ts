/*
 * Trashes two files from the same path in turn, with a fresh temporary folder as XDG_DATA_HOME,
 * then checks contents, notes and a failing third call. It runs on Linux alone, where moveToTrash
 * reads that variable.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { moveToTrash } from "./trash.ts"

let folder: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "trash-"))
  vi.stubEnv("XDG_DATA_HOME", folder)
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})

test.runIf(process.platform === "linux")("deleted files lie in the trash with a note of where they were", async () => {
  const file = join(folder, "50 % off; $(rm) é.txt")
  for (const text of ["one", "two"]) {
    writeFileSync(file, text)
    await moveToTrash(file)
  }
  const trash = join(folder, "Trash")
  const names = readdirSync(join(trash, "files"))
  // Both had the same name, so the second was kept with ".2" before its ending.
  expect(names.map((name) => readFileSync(join(trash, "files", name), "utf8")).sort()).toEqual(["one", "two"])
  for (const name of names) {
    const [, path = ""] = /^Path=(.+)$/m.exec(readFileSync(join(trash, "info", `${name}.trashinfo`), "utf8")) ?? []
    expect(decodeURIComponent(path)).toBe(file)
  }
  expect(existsSync(file)).toBe(false)
  await expect(moveToTrash(file)).rejects.toThrow()
  // The failed call had already claimed a note, which moveInto must remove again.
  expect(readdirSync(join(trash, "info"))).toHaveLength(2)
})
