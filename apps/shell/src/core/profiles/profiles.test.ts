import { DEFAULT_THEME_ID, PRESET_THEMES, type ProfileIcon } from "@ferrune/protocol"
import { Effect } from "effect"
import { expect, it } from "vitest"
import { inBrowser, type TestBrowser } from "../browser-fixture.ts"
import { makePreferences } from "../state/preferences.ts"
import { makeProfiles } from "./profiles.ts"
import { makeProfileSwitching } from "./switching.ts"

const keep = (browser: TestBrowser) => {
  const written: Array<readonly [string, string]> = []
  const write = (file: string, text: string) => void written.push([file, text])
  const retired: Array<readonly [string, string | undefined]> = []
  Object.assign(browser, makeProfiles(browser), makeProfileSwitching(browser), {
    write,
    retireProfile: (target: { id: string }, next?: { id: string }) =>
      Effect.sync(() => void retired.push([target.id, next?.id])),
  })
  const last = (name: string) => JSON.parse(written.findLast(([file]) => file === `/user/${name}`)?.[1] ?? "null")
  return { written, retired, last }
}

it(
  "remembers the last public profile while a private one is shown",
  inBrowser(function* (browser) {
    const work = browser.addProfile("work", { themeId: PRESET_THEMES[2]!.id })
    const secret = browser.addProfile("private-1", { private: true })
    const { last } = keep(browser)
    browser.selectProfile(work)
    expect(last("profiles.json")).toMatchObject({ active: "work", profiles: [{ id: "default" }, { id: "work" }] })
    expect(browser.themes.themeId).toBe(work.themeId)
    browser.selectProfile(secret)
    expect(last("profiles.json")).toMatchObject({ active: "work" })
    expect(browser.publicProfile()).toBe(work)

    browser.changeThemes({ ...browser.themes, themeId: DEFAULT_THEME_ID })
    browser.renameProfile(secret.id, "Other")
    expect([secret.name, browser.themes.themeId]).toEqual(["Profile private-1", secret.themeId])
    browser.stepProfile(1)
    expect(browser.profile).toBe(secret)
    browser.stepProfile(-1)
    expect(browser.profile).toBe(work)
    yield* Effect.void
  }),
)

it(
  "names and marks profiles, and saves what changed",
  inBrowser(function* (browser) {
    const { written, last } = keep(browser)
    const { profile } = browser
    const icon: ProfileIcon = { _tag: "Emoji", emoji: "🦊" }
    for (const name of ["", "  ", profile.name]) browser.renameProfile(profile.id, name)
    expect(written).toEqual([])
    browser.renameProfile(profile.id, `  ${"n".repeat(50)} `)
    browser.setProfileIcon(profile.id, icon)
    expect(last("profiles.json").profiles[0]).toMatchObject({ name: "n".repeat(40), icon })
    yield* Effect.void
  }),
)

it(
  "writes themes once for several changes",
  inBrowser(function* (browser) {
    const { written, last } = keep(browser)
    const saves = () => written.filter(([file]) => file.endsWith("themes.json")).length
    for (const { id } of PRESET_THEMES.slice(0, 3)) browser.changeThemes({ ...browser.themes, themeId: id })
    yield* browser.pass(299)
    expect(saves()).toBe(0)
    yield* browser.pass(1)
    expect([saves(), last("themes.json").themeId]).toEqual([1, PRESET_THEMES[2]!.id])
    expect(browser.profile.themeId).toBe(PRESET_THEMES[2]!.id)
  }),
)

it(
  "saves at the end what is delayed or could not be written, and nothing else",
  inBrowser(function* (browser) {
    const savedNow: Array<string> = []
    const storage = {
      save: (file: string) => Effect.succeed(file.endsWith("profiles.json")),
      saveNow: (file: string) => savedNow.push(file) > 0,
    }
    Object.assign(browser, { storage }, makePreferences(browser))
    Object.assign(browser, makeProfiles(browser))
    browser.changeLayout({ sidebarVisible: false })
    browser.changeThemes({ ...browser.themes, themeId: PRESET_THEMES[1]!.id })
    yield* browser.pass(1)
    browser.saveEverything()
    browser.saveEverything()
    expect(savedNow).toEqual(["/user/layout.json", "/user/themes.json"])
  }),
)

it(
  "deletes a profile after asking, never the default one or the last public one",
  inBrowser(function* (browser) {
    const { retired } = keep(browser)
    const [first] = browser.profiles
    yield* browser.deleteProfile(first!)
    const [work, home] = ["work", "home"].map((id) => browser.addProfile(id))
    browser.runFork(browser.deleteProfile(work!))
    yield* browser.pass()
    expect(browser.question()?.message).toBe("Delete “Profile work”?")
    browser.answer(1)
    yield* browser.pass()
    expect(retired).toEqual([])

    browser.runFork(browser.deleteProfile(home!))
    yield* browser.pass()
    browser.answer(0)
    yield* browser.pass()
    expect(retired).toEqual([["home", "work"]])
  }),
)
