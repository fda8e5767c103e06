/*
 * Plays three starts and ends of Chromium on one profile folder, so what a run finds at its start
 * is what the one before left behind. Each run records the notes present before writing and after
 * forgetting.
 */
import { existsSync, mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { keepNotesInMemory } from "./notes.ts"

test("of Chromium's notes only those on devices outlast it, and only where nothing in them has to go", () => {
  const folder = mkdtempSync(join(tmpdir(), "ferrune-notes-"))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const names = ["Favicons", "MediaDeviceSalts", "Site Characteristics Database"]
  // A link whose target has not been written yet counts as absent, because existsSync follows
  // links.
  const found = () => names.filter((name) => existsSync(join(folder, "Default", name)))
  const run = (keepsDevices: boolean) => {
    const forget = keepNotesInMemory(folder)
    const atStart = found()
    for (const name of names) writeFileSync(join(folder, "Default", name), "private.example")
    forget(keepsDevices)
    return [atStart, found()]
  }
  expect([run(true), run(false), run(true)]).toEqual([
    [[], []],
    [["MediaDeviceSalts"], []],
    [[], []],
  ])
})
