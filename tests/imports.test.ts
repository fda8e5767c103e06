/*
 * Imports bookmarks and history from a second browser, and a theme from a file, into the browser
 * under test, and checks the resulting state. setUp fills the source with two bookmarks and one
 * address of history, waits until its profile on disk holds them, and then starts the importing
 * browser with XDG_CONFIG_HOME pointing there. The tests send commands, answer what appears by key
 * or button, and compare the state that comes back.
 */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { expect, it, vi } from "vitest"
import { DrivenBrowser, freshFolder, startSite } from "./driver.ts"
import { startOtherBrowser } from "./other-browser.ts"
import { PATIENCE } from "./patience.ts"
import { questionsOf } from "./questions.ts"
import { share } from "./share.ts"
import { userOf } from "./user.ts"

const [own, others] = [freshFolder(), freshFolder()]
let site: Awaited<ReturnType<typeof startSite>>
let source: Awaited<ReturnType<typeof startOtherBrowser>>
let browser: DrivenBrowser
/**
 * Takes a function because browser has no value until setUp has run.
 */
const { press } = userOf(() => browser)
const questions = questionsOf(() => browser)

const setUp = async () => {
  site = await startSite()
  const profiles = join(others.path, "chromium")
  mkdirSync(profiles, { recursive: true })
  source = await startOtherBrowser(profiles, join(others.path, "gardener"))
  await source.visit(site.url("roses"))
  // One bookmark in a folder of the bar and one outside it: together they are the 2 that the
  // import later offers, and they give the folder names that are expected.
  await source.plant({
    bar: [{ title: "Garden", children: [{ title: "Roses", url: site.url("roses") }] }],
    other: [{ title: "Seeds", url: "https://seeds.example/" }],
    history: ["https://soil.example/"],
  })
  // A running Chromium writes them every few seconds.
  const written = { Bookmarks: "seeds.example", History: "soil.example", Favicons: site.url("roses") }
  for (const [name, text] of Object.entries(written)) {
    // The files are read as latin1 because it turns every byte into one character, so plain text
    // can be found between binary data. A file that doesn't exist yet makes the read throw, and
    // waitFor tries again.
    const read = () => readFileSync(join(profiles, "Default", name), "latin1")
    await vi.waitFor(() => expect(read().includes(text), name).toBe(true), PATIENCE)
  }
  // profiles is the folder "chromium" below this path. The variable has to be set before the start
  // that follows.
  vi.stubEnv("XDG_CONFIG_HOME", others.path)
  browser = await DrivenBrowser.start(own.path)
}

const tearDown = async () => {
  await browser?.quit()
  await source?.quit()
  site.close()
  own.remove()
  others.remove()
}
share(setUp, tearDown)

/**
 * Goes through the whole import by keyboard and waits for the sheet to close, so that a second
 * call begins from the same point as the first. The result is taken from the state while the
 * import is Done, before the sheet goes.
 */
const importEverything = async () => {
  await browser.send({ _tag: "RunAction", id: "ImportBookmarks" })
  await browser.untilShown("Import 2 Bookmarks & History", "Overlay")
  await press("Enter")
  const { chromiumImport } = await browser.until(
    "the end of the import",
    (state) => state.chromiumImport?._tag === "Done",
  )
  await browser.untilShown("Done", "Overlay")
  await press("Enter")
  await browser.until("the closed sheet", ({ overlay }) => overlay === null)
  return chromiumImport
}

it("brings bookmarks and history of a Chromium that runs, and nothing twice", async () => {
  expect(await importEverything()).toMatchObject({ pinned: 2, skipped: 0, problems: [] })
  const { tabs, folders } = await browser.state()
  const pinned = tabs.filter(({ zone }) => zone === "Pinned")
  expect(pinned.map(({ title }) => title)).toEqual(["Roses", "Seeds"])
  expect(pinned[0]?.favicon).toMatch(/^vesk-icon:/)
  expect(folders.map(({ name }) => name)).toEqual(["Imported from Chromium", "Garden", "Other bookmarks"])
  // Running it again counts both bookmarks as skipped, pins none and adds no history; the number
  // of tabs stays as it was.
  expect(await importEverything()).toMatchObject({ pinned: 0, skipped: 2, history: 0 })
  expect((await browser.state()).tabs).toHaveLength(tabs.length)
})

it("says which file has a theme to import, and shows that in the sidebar", async () => {
  const color = { _0: { blendedSingleColor: { _0: { color: { red: 0.2, green: 0.6, blue: 0.9 } } } } }
  const background = { single: { _0: { contentOverBackgroundAppearance: "light", style: { color } } } }
  const spaces = [{ id: "sea", title: "Sea", customInfo: { windowTheme: { background } } }]
  const path = join(own.path, "StorableSidebar.json")
  writeFileSync(path, JSON.stringify({ sidebar: { containers: [{ spaces }] } }))

  await browser.send({ _tag: "RunAction", id: "ToggleSidebar" })
  // The path is handed over before the import begins, because the action itself carries none.
  await browser.ask({ _tag: "ChooseFile", path })
  await browser.send({ _tag: "RunAction", id: "ImportArcThemes" })
  expect(await questions.answer("Import")).toContain("Choose Arc's StorableSidebar.json")
  const shown = await browser.until("the theme", ({ themes }) => themes.some(({ name }) => name === "Sea"))
  expect([shown.sidebarVisible, shown.overlay?._tag]).toEqual([true, "ThemeEditor"])
  await browser.send({ _tag: "CloseOverlay" })
})
