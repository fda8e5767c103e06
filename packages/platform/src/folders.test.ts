/*
 * Writes a user-dirs.dirs file into a temporary home and checks which downloads folder
 * standardFolders draws from it.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test, vi } from "vitest"
import { standardFolders } from "./folders.ts"

// With "$HOME/" or "$HOME" the setting resolves to the home itself, so the Downloads folder below
// it is taken instead.
test.each([
  ["$HOME/Téléchargements", "Téléchargements"],
  ["$HOME/", "Downloads"],
  ["$HOME", "Downloads"],
])("downloads lie where the desktop keeps them, and never among the home's own files: %s", (named, folder) => {
  const home = mkdtempSync(join(tmpdir(), "ferrune-home-"))
  onTestFinished(() => rmSync(home, { recursive: true }))
  mkdirSync(join(home, "config"))
  writeFileSync(join(home, "config", "user-dirs.dirs"), `XDG_DESKTOP_DIR="$HOME/Bureau"\nXDG_DOWNLOAD_DIR="${named}"\n`)
  vi.stubEnv("HOME", home)
  vi.stubEnv("XDG_CONFIG_HOME", join(home, "config"))
  expect(standardFolders("any").downloads).toBe(join(home, folder))
})
