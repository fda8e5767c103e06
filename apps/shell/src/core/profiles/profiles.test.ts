/*
 * Tests which profile is remembered as active, how names, icons and themes are saved, and which
 * profile follows a deleted one. In most tests keep replaces writing and retiring with functions
 * that only note their arguments, so saved text and successors can be checked without files. Some
 * writes are delayed, so tests move the clock before they count them.
 */
import { DEFAULT_THEME_ID, PRESET_THEMES, type ProfileIcon } from "@ferrune/protocol"
import { Effect } from "effect"
import { expect, it } from "vitest"
import { inBrowser, type TestBrowser } from "../browser-fixture.ts"
import { makePreferences } from "../state/preferences.ts"
import { makeBackgroundWrites } from "../storage/background-writes.ts"

const keep = (browser: TestBrowser) => {
  const written: Array<readonly [string, string]> = []
  const write = (file: string, text: string) => void written.push([file, text])
  const retired: Array<readonly [string, string | undefined]> = []
  Object.assign(browser, { write })
  Object.assign(browser.profiles, {
    // Only notes the profile and its successor. The profile stays in the list, so later steps
    // still count it.
    retire: (target: { id: string }, next?: { id: string }) =>
      Effect.sync(() => void retired.push([target.id, next?.id])),
  })
  // Parses the newest text written to the file, or gives null when there was none.
  const last = (name: string) => JSON.parse(written.findLast(([file]) => file === `/user/${name}`)?.[1] ?? "null")
  return { written, retired, last }
}

it(
  "remembers the last public profile while a private one is shown",
  inBrowser(function* (browser) {
    const work = browser.addProfile("work", { themeId: PRESET_THEMES[2]!.id })
    const secret = browser.addProfile("private-1", { private: true })
    const { last } = keep(browser)
    browser.profiles.select(work)
    expect(last("profiles.json")).toMatchObject({ active: "work", profiles: [{ id: "default" }, { id: "work" }] })
    expect(browser.profiles.themes.themeId).toBe(work.themeId)
    browser.profiles.select(secret)
    // The file is written again for the private profile, but the active id in it is still the
    // public one.
    expect(last("profiles.json")).toMatchObject({ active: "work" })
    expect(browser.profiles.publicProfile()).toBe(work)

    // Neither the theme nor the name of a private profile may change, so both calls must leave it
    // as it was.
    browser.profiles.changeThemes({ ...browser.profiles.themes, themeId: DEFAULT_THEME_ID })
    browser.profiles.rename(secret.id, "Other")
    expect([secret.name, browser.profiles.themes.themeId]).toEqual(["Profile private-1", secret.themeId])
    // The private profile is the last in the list, and a step past the end stays there instead of
    // wrapping round.
    browser.profiles.step(1)
    expect(browser.profiles.shown).toBe(secret)
    browser.profiles.step(-1)
    expect(browser.profiles.shown).toBe(work)
    yield* Effect.void
  }),
)

it(
  "names and marks profiles, and saves what changed",
  inBrowser(function* (browser) {
    const { written, last } = keep(browser)
    const profile = browser.profiles.shown
    const icon: ProfileIcon = { _tag: "Emoji", emoji: "🦊" }
    for (const name of ["", "  ", profile.name]) browser.profiles.rename(profile.id, name)
    expect(written).toEqual([])
    // Fifty letters between spaces are trimmed and cut to the first 40.
    browser.profiles.rename(profile.id, `  ${"n".repeat(50)} `)
    browser.profiles.setIcon(profile.id, icon)
    expect(last("profiles.json").profiles[0]).toMatchObject({ name: "n".repeat(40), icon })
    yield* Effect.void
  }),
)

it(
  "writes themes once for several changes",
  inBrowser(function* (browser) {
    const { written, last } = keep(browser)
    const saves = () => written.filter(([file]) => file.endsWith("themes.json")).length
    for (const { id } of PRESET_THEMES.slice(0, 3))
      browser.profiles.changeThemes({ ...browser.profiles.themes, themeId: id })
    // After 299 the write is still waiting; one more makes 300, and the three changes go out as
    // one write with the last theme.
    yield* browser.pass(299)
    expect(saves()).toBe(0)
    yield* browser.pass(1)
    expect([saves(), last("themes.json").themeId]).toEqual([1, PRESET_THEMES[2]!.id])
    expect(browser.profiles.shown.themeId).toBe(PRESET_THEMES[2]!.id)
  }),
)

it(
  "saves at the end what is delayed or could not be written, and nothing else",
  inBrowser(function* (browser) {
    const savedNow: Array<string> = []
    const storage = {
      // Only profiles.json is written successfully, so the layout is still owed when everything is
      // saved at the end.
      save: (file: string) => Effect.succeed(file.endsWith("profiles.json")),
      saveNow: (file: string) => savedNow.push(file) > 0,
    }
    Object.assign(browser, makeBackgroundWrites({ ...browser.storage, ...storage }, browser.runFork))
    Object.assign(browser.window, makePreferences(browser))
    Object.assign(browser.features, { saveNow: () => savedNow.push("features") })
    browser.window.changeLayout({ sidebarVisible: false })
    browser.profiles.changeThemes({ ...browser.profiles.themes, themeId: PRESET_THEMES[1]!.id })
    // Long enough for the layout to be tried and fail, too short for the delayed themes.
    yield* browser.pass(1)
    browser.profiles.saveEverything()
    // Nothing is left to write by now, so this call adds only the features, which are told each
    // time.
    browser.profiles.saveEverything()
    expect(savedNow).toEqual(["features", "/user/layout.json", "/user/themes.json", "features"])
  }),
)

it(
  "deletes a profile after asking, never the default one or the last public one",
  inBrowser(function* (browser) {
    const { retired } = keep(browser)
    const [first] = browser.profiles.all
    // The default profile is turned down before any question, so this ends without an answer.
    yield* browser.profiles.delete(first!)
    const [work, home] = ["work", "home"].map((id) => browser.addProfile(id))
    browser.runFork(browser.profiles.delete(work!))
    yield* browser.pass()
    expect(browser.question()?.message).toBe("Delete “Profile work”?")
    // Button 1 is Cancel, so nothing may be retired.
    browser.answer(1)
    yield* browser.pass()
    expect(retired).toEqual([])

    browser.runFork(browser.profiles.delete(home!))
    yield* browser.pass()
    browser.answer(0)
    yield* browser.pass()
    // The profile before the deleted one takes its place, here work.
    expect(retired).toEqual([["home", "work"]])
  }),
)
