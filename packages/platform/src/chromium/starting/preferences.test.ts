/*
 * Writes a Preferences file into a temporary profile, lets writePreferences change it in place,
 * and reads the result back from disk. One test looks for traces of sites, the other for the
 * languages after two starts in a row on the same file.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test, vi } from "vitest"
import { writePreferences } from "./preferences.ts"

const ORIGIN = "isolated-app://window"

/**
 * Call it within a running test, as onTestFinished needs one to tie the removal to.
 */
const profile = (preferences: object) => {
  const folder = mkdtempSync(join(tmpdir(), "ferrune-preferences-"))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  mkdirSync(join(folder, "Default"))
  const path = join(folder, "Default", "Preferences")
  writeFileSync(path, JSON.stringify(preferences))
  return { folder, path }
}

test("Chromium starts without what it noted of any site, and keeps its other settings", () => {
  const partition = { per_host_zoom_levels: { x: { "private.example": { zoom_level: 5 } } }, other: 1 }
  const own = { "isolated-app://window/,*": { setting: 1 } }
  // A bare true among the groups has no keys to go through, so it must come out unchanged.
  const exceptions = {
    has_moved: true,
    popups: own,
    client_hints: { "https://private.example:443,*": { setting: {} } },
  }
  const { folder, path } = profile({ partition, profile: { content_settings: { exceptions } } })
  writePreferences(folder, ORIGIN)
  const kept = { has_moved: true, popups: own, client_hints: {} }
  expect(JSON.parse(readFileSync(path, "utf8"))).toMatchObject({
    partition: { other: 1 },
    profile: { content_settings: { exceptions: kept } },
  })
  // toMatchObject passes over keys that it wasn't told of, so only the raw text shows that the
  // zoom level went too.
  expect(readFileSync(path, "utf8")).not.toContain("private.example")
})

test.runIf(process.platform === "linux")("each start asks for the languages that the system has by then", () => {
  const { folder, path } = profile({ intl: { accept_languages: "fr", selected_languages: "fr" } })
  vi.stubEnv("LANGUAGE", "")
  // The second start reads what the first wrote. Under "C" both languages become undefined, which
  // JSON.stringify leaves out, so the German list goes and intl is {}.
  const asked = ["de_DE.UTF-8", "C"].map((locale) => {
    vi.stubEnv("LC_ALL", locale)
    writePreferences(folder, ORIGIN)
    return JSON.parse(readFileSync(path, "utf8")).intl
  })
  const languages = "de-DE,de,en-US,en"
  expect(asked).toEqual([{ accept_languages: languages, selected_languages: languages }, {}])
})
