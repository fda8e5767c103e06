/*
 * Checks the reader against a real browser folder, and the parsing, icon choice and path rules
 * beside it on small inputs. Each test gets a fresh temporary copy of the fixture, which it may
 * damage, and a reader that knows nothing until its scan has run. Tests that read bookmarks or
 * visits therefore scan first and pass on the id that the scan gave.
 */
import { cpSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { DatabaseSync } from "node:sqlite"
import { Effect } from "effect"
import { afterEach, beforeEach, describe, expect, it, test } from "vitest"
import { parseBookmarks } from "./bookmark-file.ts"
import { chromiumHomesOf } from "./chromium-homes.ts"
import { type ChromiumImportProblem, iconsFrom, makeChromiumReader, profilesOf } from "./chromium-reader.ts"
import { placesFrom } from "./places.ts"

// A user's folder that Chromium itself wrote, with its largest empty tables taken out.
const SOURCE = join(import.meta.dirname, "fixtures", "chromium")

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "ferrune-source-"))
  cpSync(SOURCE, folder, { recursive: true })
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

/**
 * The first home doesn't exist, so each scan here also shows that a missing browser is passed over
 * without failing.
 */
const readerOf = () =>
  makeChromiumReader(
    Effect.succeed([
      { browser: "Chrome", folder: join(folder, "nowhere") },
      { browser: "Chromium", folder },
    ]),
  )

/**
 * Lists path, modification time and bytes of each file, so that equal lists mean nothing was
 * added, removed or rewritten, not even with the same content.
 */
const contentsOf = (path: string): unknown =>
  readdirSync(path, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => {
      const file = join(entry.parentPath, entry.name)
      return [file, statSync(file).mtimeMs, readFileSync(file, "base64")]
    })

it("finds a bookmark however deep it lies, with each of its folders", () => {
  // Wraps from the inside out: inFolders(2, x) gives folder 1 around folder 2 around x. The
  // innermost folder thus bears the highest number, which is why the last one in the path is
  // "1000".
  const inFolders = (levels: number, node: string): string =>
    levels === 0 ? node : inFolders(levels - 1, `{"type":"folder","name":"${levels}","children":[${node}]}`)
  const deep = inFolders(1000, '{"type":"url","name":"Deep","url":"https://deep.example/"}')
  const [bookmark] = parseBookmarks(`{"roots":{"bookmark_bar":${deep}}}`, "Chrome") ?? []
  expect([bookmark?.title, bookmark?.folders.length, bookmark?.folders.at(-1)?.name]).toEqual(["Deep", 1000, "1000"])
})

describe("a Chromium user's folder", () => {
  it("gives bookmarks with folders and icons, and the latest visits, and stays as it is", async () => {
    // Taken before the reader exists, so that the comparison at the end covers the scan and both
    // reads.
    const before = contentsOf(folder)
    const reader = readerOf()
    const { profiles } = await Effect.runPromise(reader.scan)
    expect(profiles).toEqual([
      {
        id: `Chromium:${join(folder, "Default")}`,
        browser: "Chromium",
        name: "Your Chromium",
        bookmarks: 6,
        bookmarksProblem: null,
        history: true,
      },
    ])
    const id = profiles[0]?.id ?? ""
    const bookmarks = await Effect.runPromise(reader.readBookmarks(id))
    const top = "Imported from Chromium"
    expect(bookmarks.map(({ title, folders }) => [title, folders.map(({ name }) => name).join("/")])).toEqual([
      ["Roses", top],
      ["Beds", `${top}/Work/Plans`],
      ["https://garden.example/untitled", `${top}/Work/Plans`],
      ["Tools", `${top}/Work`],
      ["Seeds", `${top}/Other bookmarks`],
      ["Roses again", `${top}/Other bookmarks`],
    ])
    // The page had icons of 16 and 32 pixels: the width stands in the picture's header.
    const icon = Buffer.from(bookmarks[0]?.favicon?.split(",")[1] ?? "", "base64")
    // In a PNG, 8 bytes of signature, 4 of length and 4 of chunk type precede the width, hence
    // offset 16. The second bookmark, Beds, has no icon and must give null instead of being left
    // out.
    expect([icon.readUInt32BE(16), bookmarks[1]?.favicon]).toEqual([32, null])

    const visits = await Effect.runPromise(reader.readHistory(id))
    expect(visits.map(({ url, visits }) => [url, visits])).toEqual([
      ["https://soil.example/compost", 1],
      ["https://seeds.example/", 2],
      ["http://127.0.0.1:8931/roses", 1],
    ])
    // Checks the shift from the browser's epoch to that of JavaScript, to the minute. The ISO form
    // is in UTC, so the time zone of the computer doesn't matter.
    expect(new Date(visits[0]?.lastVisit ?? 0).toISOString()).toMatch(/^2026-12-26T22:08/)
    expect(contentsOf(folder)).toEqual(before)
  })

  it("is read with what its browser has written and not yet put in place", async () => {
    const database = new DatabaseSync(join(folder, "Default", "History"))
    // With automatic checkpoints off, the update stays in the -wal file beside the database. The
    // connection must stay open until the reads are done, because closing the last one would move
    // the change into the main file.
    database.exec("PRAGMA journal_mode = WAL; PRAGMA wal_autocheckpoint = 0; UPDATE urls SET hidden = 1 WHERE id = 1")
    const reader = readerOf()
    const { profiles } = await Effect.runPromise(reader.scan)
    const visits = await Effect.runPromise(reader.readHistory(profiles[0]?.id ?? ""))
    // The visit to /roses is gone because it is now hidden. A copy of the main file alone would
    // still show it.
    expect(visits.map(({ url }) => url)).toEqual(["https://soil.example/compost", "https://seeds.example/"])
    database.close()
  })

  it("is offered with its problem when nothing in it can be read", async () => {
    const profile = join(folder, "Default")
    // This file exists but isn't valid JSON, which counts as a problem, while the missing history
    // merely gives false. The problem alone is enough to keep the profile in the list.
    writeFileSync(join(profile, "Bookmarks"), "{")
    rmSync(join(profile, "History"))
    const reader = readerOf()
    const { profiles } = await Effect.runPromise(reader.scan)
    const message = "Couldn't read Chromium's bookmarks file."
    expect(profiles).toMatchObject([{ bookmarks: 0, bookmarksProblem: message, history: false }])
    const id = profiles[0]?.id ?? ""
    // Put there after the scan, so that readHistory finds a file and fails on its content. The
    // profile is still known from the scan, and only "Chrome:gone" is refused for its id.
    writeFileSync(join(profile, "History"), "no database")
    const failures: ReadonlyArray<Effect.Effect<unknown, ChromiumImportProblem>> = [
      reader.readBookmarks(id),
      reader.readHistory(id),
      reader.readHistory("Chrome:gone"),
    ]
    // Flipping makes the failure the result. If one of the reads succeeded, its promise would
    // reject and the test would fail.
    expect(await Promise.all(failures.map((work) => Effect.runPromise(Effect.flip(work))))).toMatchObject([
      { message },
      { message: "Couldn't read Chromium's history. Quitting Chromium and importing again may help." },
      { message: "That profile isn't there any more." },
    ])
  })

  it("with nothing in it isn't offered", async () => {
    // The folder itself remains, so the profile is looked into and dropped for having neither
    // bookmarks nor history.
    rmSync(join(folder, "Default"), { recursive: true })
    mkdirSync(join(folder, "Default"))
    expect(await Effect.runPromise(readerOf().scan)).toEqual({ _tag: "Ready", profiles: [] })
  })
})

test("profiles come from the folder's own list, never from beside it", () => {
  // "Profile 2" stands first to show that Default is moved ahead of it, and Default has no name to
  // show that the folder's name steps in. The other four keys are no plain folder names and must
  // vanish.
  const names = { "Profile 2": { name: "Work" }, Default: {}, "../Other": {}, "..": {}, "": {}, "a\\b": {} }
  expect(profilesOf(JSON.stringify({ profile: { info_cache: names } }))).toEqual([
    { folder: "Default", name: "Default" },
    { folder: "Profile 2", name: "Work" },
  ])
  expect(profilesOf("nonsense")).toEqual([{ folder: "Default", name: "Default" }])
})

// For 64 and 16 the distances are 32 - 0.064 = 31.936 and 16 - 0.016 = 15.984, so 16 wins although
// it is the smaller.
test.each([
  [[16, 48], 48],
  [[32, 64], 32],
  [[64, 16], 16],
])("of icons %j pixels wide the nearest to 32 is taken, and the larger of two", (widths, best) => {
  // Each picture is a single byte holding its width, so the encoded result tells which row won.
  const rows = widths.map((width) => ({ page_url: "a", width, image_data: new Uint8Array([width]) }))
  const icon = Buffer.from([best]).toString("base64")
  // The added row has the ideal width but no picture, and must not displace the others.
  expect(iconsFrom([...rows, { page_url: "a", width: 32, image_data: new Uint8Array() }]).get("a")).toBe(
    `data:image/png;base64,${icon}`,
  )
})

// Platform, home and environment are arguments, so one run covers three systems. The two Linux
// rows show that XDG_CONFIG_HOME goes before .config in the home folder.
test.each([
  ["darwin", {}, "Edge", "/home/ada/Library/Application Support/Microsoft Edge"],
  ["win32", { LOCALAPPDATA: "C:\\Local" }, "Vivaldi", "C:\\Local\\Vivaldi\\User Data"],
  ["linux", { XDG_CONFIG_HOME: "/config" }, "Chrome", "/config/google-chrome"],
  ["linux", {}, "Chrome", "/home/ada/.config/google-chrome"],
] as const)("looks on %s where its browsers keep their users (%j, %s)", (platform, environment, browser, expected) => {
  const homes = chromiumHomesOf(placesFrom(platform, "/home/ada", environment))
  expect(homes.find((home) => home.browser === browser)?.folder).toBe(expected)
})
