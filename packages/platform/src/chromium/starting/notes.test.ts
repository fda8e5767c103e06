/*
 * Repeats start, use and end of a run over one temporary folder, so that each run finds what the
 * one before left there.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { forgetDevices, keepNotesInMemory } from "./notes.ts"

test("of Chromium's notes only those on devices outlast it, without what came in a run that says so", () => {
  const folder = mkdtempSync(join(tmpdir(), "ferrune-notes-"))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const paths = ["Favicons", "MediaDeviceSalts", "Site Characteristics Database"].map((name) =>
    join(folder, "Default", name),
  )
  // A link whose target is gone counts as absent, since existsSync follows links.
  const found = () => paths.filter((path) => existsSync(path)).map((path) => readFileSync(path, "utf8"))
  const run = (noted: string, keepsDevices: boolean) => {
    const forget = keepNotesInMemory(folder)
    const atStart = found()
    for (const path of paths) writeFileSync(path, noted)
    forget(keepsDevices)
    return [atStart, found()]
  }
  // The third run still starts with "first": the second ended with false, so its "private" never
  // replaced the kept copy.
  expect([run("first", true), run("private", false), run("last", true)]).toEqual([
    [[], []],
    [["first"], []],
    [["first"], []],
  ])
  // The third run has kept "last", which the next start would find without this.
  forgetDevices(folder)
  expect(run("", true)).toEqual([[], []])
})
