import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { writePreferences } from "./preferences.ts"

test("Chromium starts without the zoom of any site, and keeps its other settings", () => {
  const folder = mkdtempSync(join(tmpdir(), "ferrune-preferences-"))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  mkdirSync(join(folder, "Default"))
  const path = join(folder, "Default", "Preferences")
  const partition = { per_host_zoom_levels: { x: { "private.example": { zoom_level: 5 } } }, other: 1 }
  writeFileSync(path, JSON.stringify({ partition }))
  writePreferences(folder, "isolated-app://window")
  expect(JSON.parse(readFileSync(path, "utf8"))).toMatchObject({ partition: { other: 1 } })
  expect(readFileSync(path, "utf8")).not.toContain("private.example")
})
