import * as fs from "node:fs"
import { join } from "node:path"
import { Effect } from "effect"
import { describe, expect, it } from "vitest"
import { savedArchive } from "./archive.ts"
import { backupOf } from "./recovery.ts"
import { loadJudged } from "./saved-file.ts"
import { savedLayout } from "./saved-layout.ts"
import { savedPinnedExtensions } from "./saved-profile-files.ts"
import { savedTelemetry } from "./saved-settings.ts"
import { savedClosedTabs, savedTabs } from "./saved-tabs.ts"
import { inFolder, openStorage } from "./storage-fixture.ts"

it.each<[string, (file: string) => void, boolean]>([
  ["is there and reads", (file) => fs.writeFileSync(file, "[]"), true],
  ["is gone", () => {}, false],
  ["is damaged", (file) => fs.writeFileSync(file, "["), false],
  ["is empty", (file) => fs.writeFileSync(file, ""), false],
  ["can't be read at all", (file) => fs.mkdirSync(file), false],
])("a file that %s is whole or not, whatever its backup holds", (_, place, expected) =>
  inFolder(
    Effect.fnUntraced(function* (folder) {
      const file = join(folder, savedTabs.name)
      place(file)
      fs.writeFileSync(backupOf(file), "[]")
      expect((yield* loadJudged(yield* openStorage(), folder, savedTabs)).whole).toBe(expected)
    }),
  ),
)

describe("layout.json", () => {
  const early = { sidebarWidth: 999, sidebarVisible: false }
  const read = {
    sidebarWidth: 440,
    sidebarVisible: false,
    addressBar: "TopBar",
    windowOpacity: 1,
    confirmQuit: true,
    memorySaver: "Balanced",
    betaUpdates: false,
    searchEngine: { _tag: "Google" },
    windowButtonsShown: true,
    appIcon: "Default",
  }

  it.each<[string, object, object]>([
    ["fills what an early version didn't write", {}, {}],
    ["rounds the opacity", { windowOpacity: 0.876 }, { windowOpacity: 0.88 }],
    ["raises the opacity", { windowOpacity: 0.123 }, { windowOpacity: 0.3 }],
    ["replaces unknown choices", { memorySaver: "Huge", appIcon: "Tin", confirmQuit: false }, { confirmQuit: false }],
    ["drops a template without %s", { searchEngine: { _tag: "Custom", template: "https://a.example/" } }, {}],
  ])("%s", (_, more, difference) => {
    const text = JSON.stringify({ ...early, ...more })
    expect([savedLayout.readable(text), savedLayout.read(text)]).toEqual(["Whole", { ...read, ...difference }])
  })

  it("is unreadable as a whole when a place is unknown", () => {
    const text = JSON.stringify({ ...early, addressBar: "Bottom" })
    expect(savedLayout.readable(text)).toBe("Unreadable")
    expect(savedLayout.read(text)).toEqual(savedLayout.read(undefined))
  })
})

it("leaves telemetry off when its file is damaged, for it may have held a refusal", () => {
  expect(savedTelemetry.read(undefined)).toMatchObject({ enabled: true, asked: false })
  expect(savedTelemetry.read("{")).toMatchObject({ enabled: false, asked: true })
})

it("tells extensions that were never chosen from none chosen", () => {
  expect(savedPinnedExtensions.read(undefined)).toBeUndefined()
  expect(savedPinnedExtensions.read(savedPinnedExtensions.write(new Set()))).toEqual(new Set())
})

it("keeps the entries of a list that read", () => {
  const tab = { url: "https://a.example/", zone: "Today" }
  const odd = [{ url: 1, zone: "Today" }, { ...tab, zone: "Elsewhere" }, { ...tab, kind: "Note" }, null]
  const text = JSON.stringify([tab, ...odd, tab])
  expect([savedTabs.readable(text), savedTabs.read(text)]).toEqual(["Partial", [tab, tab]])
  const closed = Array.from({ length: 30 }, (_, index) => ({ ...tab, index }))
  expect(savedClosedTabs.read(JSON.stringify(closed)).map(({ index }) => index)).toEqual(
    Array.from({ length: 25 }, (_, index) => index + 5),
  )
})

it("reads an archive without a valid period as one of 12 hours", () => {
  const tab = { id: "1", url: "https://a.example/", title: "", favicon: null, archivedAt: 1, reason: "Cleared" }
  const archive = { after: "7Days", tabs: [tab] }
  expect.soft(savedArchive.readable(JSON.stringify(archive))).toBe("Whole")
  expect.soft(savedArchive.read(JSON.stringify(archive))).toEqual(archive)
  const odd = JSON.stringify({ after: "5Days", tabs: [tab, { ...tab, reason: "Lost" }] })
  expect.soft(savedArchive.readable(odd)).toBe("Partial")
  expect.soft(savedArchive.read(odd)).toEqual({ after: "12Hours", tabs: [tab] })
  expect.soft(savedArchive.readable('{"after":"7Days"}')).toBe("Unreadable")
})
