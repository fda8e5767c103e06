/*
 * Checks how settings told by a desktop become GTK's settings files and Chromium's flags. The
 * first test runs a recorded answer through decoding and writing in a temporary folder; the second
 * hands made-up maps straight to the step that yields flags and environment.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { decodeSettings } from "./desktop-settings.ts"
import { withoutDesktop, writeGtkSettings } from "./gtk.ts"

/** What a desktop told at twice the size, with a colour among it. */
const TOLD =
  "AAAAAAEAAAAIAAAAAAAPAEdkay9VbnNjYWxlZERQSQABAAAAAOABAAAAFwBHZGsvV2luZG93U2NhbGluZ0ZhY3RvcgABAAAAAgAAAAEAFABHdGsvRGVjb3JhdGlvbkxheW91dAEAAAAcAAAAbWVudTptaW5pbWl6ZSxtYXhpbWl6ZSxjbG9zZQIAEwBHdGsvRm9yZWdyb3VuZENvbG9yAAEAAAD//wAAAAD//wEADABHdGsvSU1Nb2R1bGUBAAAABAAAAGlidXMBAA0ATmV0L1RoZW1lTmFtZQAAAAEAAAAHAAAAQWR3YWl0YQAAAAcAWGZ0L0RQSQABAAAAAMADAAEADQBYZnQvSGludFN0eWxlAAAAAQAAAAoAAABoaW50c2xpZ2h0AAA="

test("the desktop's settings are handed on to GTK, but for the window's buttons", () => {
  const folder = mkdtempSync(join(tmpdir(), "ferrune-gtk-"))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  mkdirSync(join(folder, "own", "gtk-4.0"), { recursive: true })
  // The theme name and button layout here must give way, while the timeout, which the expected
  // result keeps at 5, must come through.
  writeFileSync(
    join(folder, "own", "gtk-4.0", "settings.ini"),
    "[Settings]\ngtk-theme-name=Old\ngtk-decoration-layout=close:\ngtk-entry-password-hint-timeout=5",
  )
  const desktop = decodeSettings(Buffer.from(TOLD, "base64"))
  writeGtkSettings(join(folder, "own"), join(folder, "given"), desktop)
  const lines = readFileSync(join(folder, "given", "gtk-4.0", "settings.ini"), "utf8").split("\n")
  // Of a key that occurs twice the last line wins, as it does when GLib reads such a file.
  const counting = Object.fromEntries(lines.filter((line) => line.includes("=")).map((line) => line.split("=")))
  expect(counting).toMatchObject({
    "gtk-decoration-layout": ":",
    "gtk-entry-password-hint-timeout": "5",
    "gtk-im-module": "ibus",
    "gtk-theme-name": "Adwaita",
    "gtk-xft-hintstyle": "hintslight",
  })
})

test("everything is as large as the desktop wants it", () => {
  // Xft/DPI counts in 1024ths of a dot per inch: 122880 / 1024 / 96 is 1.25, and twice that gives
  // the 2.5 below.
  const sizes = { "Gdk/WindowScalingFactor": 2, "Xft/DPI": 1.25 * 96 * 1024 }
  const named = new Map<string, string | number>([["Gtk/DecorationLayout", "menu:close"], ...Object.entries(sizes)])
  expect(withoutDesktop(named).flags).toContain("--force-device-scale-factor=2.5")
  // The same sizes without a button layout must yield nothing at all.
  expect(withoutDesktop(new Map(Object.entries(sizes)))).toEqual({ flags: [], environment: {} })
})
