/*
 * Fills a temporary folder with small shell scripts, a link and folders, and checks which path
 * findChromium picks from a PATH made of them. None of the scripts is run.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { delimiter, join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { findChromium } from "./find.ts"

test("a Chromium that can't read its profile, as snaps and flatpaks, is taken only where there is no other", () => {
  const root = mkdtempSync(join(tmpdir(), "ferrune-find-"))
  onTestFinished(() => rmSync(root, { recursive: true }))
  const place = (folder: string, name: string, script: string) => {
    mkdirSync(join(root, folder), { recursive: true })
    writeFileSync(join(root, folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o700 })
  }
  place("launchers", "snap", "")
  place("ubuntu", "chromium-browser", 'exec /snap/bin/chromium "$@"')
  place("flatpak", "chromium", 'exec /usr/bin/flatpak run org.chromium.Chromium "$@"')
  place("plain", "google-chrome", 'exec -a "$0" "$HERE/chrome" "$@"')
  // The folder plain/chromium bears the first name looked for and passes the execute check, but it
  // isn't a file and must be skipped.
  for (const folder of ["snaps", "plain/chromium"]) mkdirSync(join(root, folder))
  // The script behind this link is empty, so only its real path, which ends in /snap, marks it as
  // confined.
  symlinkSync(join(root, "launchers", "snap"), join(root, "snaps", "chromium"))
  const found = (...folders: ReadonlyArray<string>) =>
    findChromium({ PATH: folders.map((folder) => join(root, folder)).join(delimiter) })
  expect(found("snaps", "ubuntu", "flatpak", "plain")).toBe(join(root, "plain", "google-chrome"))
  // All are confined here, so the first candidate is taken, as the link and not its target.
  expect(found("snaps", "ubuntu")).toBe(join(root, "snaps", "chromium"))
})
