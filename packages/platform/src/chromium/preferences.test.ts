/*
 * Puts a Preferences file into a temporary profile, runs writePreferences over it once and
 * compares the result with what went in. The file has to exist before the call, which reads it and
 * merges its own settings into it.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test, vi } from "vitest"
import { writePreferences } from "./preferences.ts"

test("Chromium starts without what it noted of any site, and keeps its other settings", () => {
  const folder = mkdtempSync(join(tmpdir(), "ferrune-preferences-"))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  mkdirSync(join(folder, "Default"))
  const path = join(folder, "Default", "Preferences")
  const partition = { per_host_zoom_levels: { x: { "private.example": { zoom_level: 5 } } }, other: 1 }
  const own = { "isolated-app://window/,*": { setting: 1 } }
  const exceptions = {
    has_moved: true,
    popups: own,
    client_hints: { "https://private.example:443,*": { setting: {} } },
  }
  const intl = { accept_languages: "fr" }
  vi.stubEnv("LC_ALL", "de_DE.UTF-8")
  writeFileSync(path, JSON.stringify({ intl, partition, profile: { content_settings: { exceptions } } }))
  writePreferences(folder, "isolated-app://window")
  const kept = { has_moved: true, popups: own, client_hints: {} }
  // Keys beyond the listed ones are accepted, so the settings that writePreferences adds need no
  // mention.
  expect(JSON.parse(readFileSync(path, "utf8"))).toMatchObject({
    intl,
    partition: { other: 1 },
    profile: { content_settings: { exceptions: kept } },
  })
  // The match above would let a leftover key pass, so the raw text is searched for the site's name
  // too.
  expect(readFileSync(path, "utf8")).not.toContain("private.example")
})
