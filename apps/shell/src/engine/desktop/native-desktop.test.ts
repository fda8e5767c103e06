import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { delimiter, join } from "node:path"
import { Desktop } from "@ferrune/engine"
import { Effect } from "effect"
import { expect, it, onTestFinished, vi } from "vitest"
import { ChromiumPlatform } from "../chromium/chromium-platform.ts"
import { desktopLayer } from "./native-desktop.ts"

it.runIf(process.platform === "linux")(
  "opens a file itself, shows it in its folder when asked for that, and copies text as it is",
  async () => {
    const folder = mkdtempSync(join(tmpdir(), "ferrune-desktop-"))
    onTestFinished(() => rmSync(folder, { recursive: true }))
    const heard = join(folder, "heard")
    for (const program of ["xdg-open", "dbus-send"]) {
      writeFileSync(join(folder, program), `#!/bin/sh\necho ${program} "$@" >> "${heard}"\n`, { mode: 0o755 })
    }
    vi.stubEnv("PATH", folder + delimiter + process.env.PATH)
    const call = vi.fn()
    const platform = {
      application: { on: () => {}, path: () => folder },
      windows: { on: () => {}, all: [{ host: { call } }] },
      pages: {},
      chromium: {},
    }
    const desktop = await Desktop.pipe(
      Effect.provide(desktopLayer),
      Effect.provideService(ChromiumPlatform, platform as unknown as ChromiumPlatform["Service"]),
      Effect.runPromise,
    )
    const asked = (line: string) => vi.waitFor(() => expect(readFileSync(heard, "utf8")).toContain(line))
    desktop.openPath("/files/film.mp4")
    await asked("xdg-open /files/film.mp4\n")
    desktop.openOutside("mailto:me@a.test")
    await asked("xdg-open mailto:me@a.test\n")
    desktop.reveal("/files/film.mp4")
    await asked("ShowItems array:string:file:///files/film.mp4")
    expect(await desktop.writeText("Grüße")).toBe(true)
    expect(call.mock.calls).toEqual([["clipboard.writeText", { text: "Grüße" }]])
  },
)
