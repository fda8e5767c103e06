/*
 * Checks how a desktop's settings reach GTK. The first test takes encoded settings through
 * decodeSettings and writeGtkSettings into a settings.ini and reads that back. The others give
 * withoutDesktop ready-made maps and look at its flags, where an empty result stands for leaving
 * GTK 3 in place.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { decodeSettings } from "./desktop-settings.ts"
import { withoutDesktop, writeGtkSettings } from "./gtk.ts"

/** What a desktop told at twice the size, with a colour among it. */
const TOLD =
  "AAAAAAEAAAAIAAAAAAAPAEdkay9VbnNjYWxlZERQSQABAAAAAOABAAAAFwBHZGsvV2luZG93U2NhbGluZ0ZhY3RvcgABAAAAAgAAAAEAFABHdGsvRGVjb3JhdGlvbkxheW91dAEAAAAcAAAAbWVudTptaW5pbWl6ZSxtYXhpbWl6ZSxjbG9zZQIAEwBHdGsvRm9yZWdyb3VuZENvbG9yAAEAAAD//wAAAAD//wEADABHdGsvSU1Nb2R1bGUBAAAABAAAAGlidXMBAA0ATmV0L1RoZW1lTmFtZQAAAAEAAAAHAAAAQWR3YWl0YQAAAAcAWGZ0L0RQSQABAAAAAMADAAEADQBYZnQvSGludFN0eWxlAAAAAQAAAAoAAABoaW50c2xpZ2h0AAA="

// GTK_IM_MODULE goes before the desktop's own input method, so a value from the shell that runs
// the tests would change the choice of GTK.
beforeEach(() => {
  vi.stubEnv("GTK_IM_MODULE", undefined)
})

test("the desktop's settings are handed on to GTK, but for the window's buttons", () => {
  const folder = mkdtempSync(join(tmpdir(), "ferrune-gtk-"))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  mkdirSync(join(folder, "own", "gtk-4.0"), { recursive: true })
  // The theme is also named by the desktop and must give way, the timeout is named only here and
  // must stay, and the layout must lose to the line written last.
  writeFileSync(
    join(folder, "own", "gtk-4.0", "settings.ini"),
    "[Settings]\ngtk-theme-name=Old\ngtk-decoration-layout=close:\ngtk-entry-password-hint-timeout=5",
  )
  const desktop = decodeSettings(Buffer.from(TOLD, "base64"))
  writeGtkSettings(join(folder, "own"), join(folder, "given"), desktop)
  const lines = readFileSync(join(folder, "given", "gtk-4.0", "settings.ini"), "utf8").split("\n")
  // Later entries replace earlier ones of the same name, just as the last line counts in the file.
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
  // The text size is 122880 / 98304 = 1.25, and times the window factor 2 that makes 2.5.
  const sizes = { "Gdk/WindowScalingFactor": 2, "Xft/DPI": 1.25 * 96 * 1024 }
  const named = new Map<string, string | number>([["Gtk/DecorationLayout", "menu:close"], ...Object.entries(sizes)])
  expect(withoutDesktop(named).flags).toContain("--force-device-scale-factor=2.5")
  // Without a layout from the desktop settings.ini is enough, so the sizes alone change nothing.
  expect(withoutDesktop(new Map(Object.entries(sizes)))).toEqual({ flags: [], environment: {} })
})

test.each([
  { desktop: undefined, environment: undefined, version: 4 },
  { desktop: "gtk-im-context-simple", environment: "", version: 4 },
  { desktop: "ibus", environment: "gtk-im-context-simple", version: 4 },
  { desktop: "ibus", environment: "wayland", version: 4 },
  { desktop: "ibus", environment: undefined, version: 3 },
  { desktop: "gtk-im-context-simple", environment: "fcitx:xim", version: 3 },
])("GTK $version serves an input method that the desktop calls $desktop and the environment $environment", (named) => {
  vi.stubEnv("GTK_IM_MODULE", named.environment)
  // GTK 4 is considered only when the desktop names a layout; with one in each case, the input
  // method alone decides.
  const desktop = new Map([["Gtk/DecorationLayout", "menu:close"]])
  if (named.desktop !== undefined) desktop.set("Gtk/IMModule", named.desktop)
  // Both names are joined with the environment first: "fcitx:xim" gives
  // "fcitx:xim:gtk-im-context-simple", where fcitx counts and keeps GTK 3.
  const given = withoutDesktop(desktop)
  if (named.version === 4) expect(given.flags).toContain("--gtk-version=4")
  else expect(given).toEqual({ flags: [], environment: {} })
})
