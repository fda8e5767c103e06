/*
 * Runs the settings layer through chains of messages and checks the model or the commands that
 * come out. after gives the model at the end of a chain, ran gives the commands of one further
 * message, and changed wraps a browser state as a message. The order in a chain matters, since
 * each message meets the model that the earlier ones left. The table tests call the functions that
 * judge or word a setting directly.
 */
import { focusElement } from "@ferrune/interface/runtime"
import { type BrowserState, ProfileId, type SearchEngine, type SettingsSection, ThemeId } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { someState } from "../../../../../packages/protocol/src/testing.ts"
import { sendCommand } from "../../bridge/index.ts"
import { after, changed, ran } from "../layer/testing.ts"
import { opacityDetail } from "./appearance-section.tsx"
import { Settings } from "./index.ts"
import { windowButtonsDetail } from "./layout-group.tsx"
import { templateState } from "./search-template.ts"
import { SETTINGS_SECTIONS } from "./sections.ts"
import { stepBack } from "./update.ts"

/**
 * A null section asks for none, so the layer falls back on the one the user left. over replaces
 * fields of the sample state, such as the search engine in use.
 */
const open = (section: SettingsSection | null = null, over: Partial<BrowserState> = {}) =>
  changed(someState({ overlay: { _tag: "Settings", section }, ...over }))
const closed = changed(someState())
const clicked = (section: SettingsSection) => ({ _tag: "ClickedSection", section }) as const

test("it opens at the section that is asked for, else where the user left it", () => {
  // The chain closes the layer and ends its exit wait before it is opened again.
  const left = after(Settings, open(), clicked("Appearance"), closed, { _tag: "CompletedWaitForExit" })
  expect(Settings.update(left, open())[0].section).toBe("Appearance")
  expect(Settings.update(left, open("General"))[0].section).toBe("General")
  expect(ran(Settings, left, open())).toEqual([focusElement("Settings.section.Appearance")])
  // The same request arrives twice, so the click on General stands. In the line after, the request
  // goes from none to Appearance, which is new, and so it wins over the click.
  expect(after(Settings, open("Appearance"), clicked("General"), open("Appearance")).section).toBe("General")
  expect(after(Settings, open(), clicked("General"), open("Appearance")).section).toBe("Appearance")
})

/**
 * Taken from the table so that a section added at the end doesn't break the test. The fallback is
 * there for the type, as at can give undefined.
 */
const lastSection = SETTINGS_SECTIONS.at(-1)?.section ?? "General"

test("the arrow keys go round the sections", () => {
  const pressed = (key: string) => after(Settings, open(), { _tag: "PressedSectionKey", key }).section
  // From General, the first section, ArrowUp wraps to the end and ArrowDown goes to the second.
  expect([pressed("ArrowUp"), pressed("ArrowDown")]).toEqual([lastSection, "Appearance"])
  const last = after(Settings, open(lastSection), { _tag: "PressedSectionKey", key: "ArrowDown" })
  expect(last.section).toBe("General")
})

test("a custom search is typed first and used once it is saved", () => {
  const custom = { _tag: "ChangedSearchEngine", name: "Custom" } as const
  const typed = (value: string) => ({ _tag: "UpdatedSearchTemplate", value }) as const
  const save = { _tag: "ClickedSaveSearchTemplate" } as const
  const template = "https://search.example/?q=%s"
  // Choosing Custom only opens the field; no command goes out yet.
  expect(ran(Settings, after(Settings, open()), custom)).toEqual([])
  // A text that templateState calls Wrong is not sent, while the valid one below is sent without
  // the spaces around it.
  expect(ran(Settings, after(Settings, open(), custom, typed("ftp://a/%s")), save)).toEqual([])
  expect(ran(Settings, after(Settings, open(), custom, typed(` ${template} `)), save)).toEqual([
    sendCommand({ _tag: "SetSearchEngine", engine: { _tag: "Custom", template } }),
  ])
  // The last open() still has the old engine, as when the state changes for another reason before
  // the save has taken effect, so the draft has to stay. It goes once a state holds the template.
  const saving = [open(), custom, typed(template), save, open()]
  expect(after(Settings, ...saving).searchDraft).toBe(template)
  expect(after(Settings, ...saving, open(null, { searchEngine: { _tag: "Custom", template } })).searchDraft).toBeNull()
  // With a template in use, choosing Custom again puts that template in the draft.
  const saved = after(Settings, open(null, { searchEngine: { _tag: "Custom", template } }), custom)
  expect(saved.searchDraft).toBe(template)
  // A half-typed address doesn't survive closing, because opened starts again from UNTOUCHED.
  expect(after(Settings, open(), custom, typed("x"), closed, open()).searchDraft).toBeNull()
})

test("a choice that is already made is not made again", () => {
  // Relies on the sample state having Sidebar, Balanced and Default in place: update compares a
  // choice with the browser state and not with the last click.
  const model = after(Settings, open())
  expect(ran(Settings, model, { _tag: "ClickedAddressBar", place: "Sidebar" })).toEqual([])
  expect(ran(Settings, model, { _tag: "ClickedMemorySaver", mode: "Balanced" })).toEqual([])
  expect(ran(Settings, model, { _tag: "ClickedAppIcon", icon: "Default" })).toEqual([])
  const gold = { icon: "Gold" } as const
  expect(ran(Settings, model, { _tag: "ClickedAppIcon", ...gold })).toEqual([
    sendCommand({ _tag: "SetAppIcon", ...gold }),
  ])
  const id = ThemeId.make("own")
  expect(ran(Settings, model, { _tag: "ClickedDeleteTheme", id })).toEqual([sendCommand({ _tag: "DeleteTheme", id })])
})

const google: SearchEngine = { _tag: "Google" }
const own: SearchEngine = { _tag: "Custom", template: "https://a.example/%s" }

test.each([
  [google, "", "Empty"],
  [google, "ftp://a.example/%s", "Wrong"],
  [google, "https://%s.example/", "Wrong"],
  [google, "https://a.example/%s", "Ready"],
  [own, " https://a.example/%s ", "Saved"],
] as const)("with %o in use, %o is %s", (searchEngine, text, state) => {
  // The text is trimmed before it is compared, so spaces around the address in use still give
  // Saved. A %s in the host is Wrong even with https.
  expect(templateState(someState({ searchEngine }), text)).toBe(state)
})

test.each([
  ["Unsupported", 1, "Seeing through the window needs Windows 11, version 22H2 or later."],
  ["AfterRestart", 0.5, "Quit and open Ferrune again to see through the window."],
  ["AfterRestart", 1, "How much of the desktop shows behind the sidebar. Takes effect when Ferrune next opens."],
  ["Live", 0.5, "Adjust how much of your desktop shows through the sidebar."],
] as const)("an opacity that is %s, at %d, says %o", (windowTranslucency, windowOpacity, text) => {
  // For AfterRestart the opacity matters too: at 0.5 the text asks for a restart, at 1 it explains
  // the setting.
  expect(opacityDetail({ windowTranslucency, windowOpacity })).toBe(text)
})

test.each([
  [
    "Hidden",
    "TopBar",
    "Hidden, with the sidebar's top row: your window manager's keys move, resize and close the window.",
  ],
  [
    "Windows",
    "Unified",
    "Minimize, maximize and close, at the right of the top bar. Turn off for a tiling window manager.",
  ],
  [
    "Windows",
    "Sidebar",
    "Minimize, maximize and close, at the top of the sidebar. Turn off for a tiling window manager.",
  ],
] as const)("%s window buttons with the address in %s say %o", (windowButtons, addressBar, text) => {
  // For Windows buttons the place of the address decides the text: the top bar for Unified, the
  // sidebar for Sidebar.
  expect(windowButtonsDetail({ windowButtons, addressBar })).toBe(text)
})

test("a typed profile name is kept however the field is left, but for Escape", () => {
  const [work, home] = [ProfileId.make("work"), ProfileId.make("home")]
  const typing = after(Settings, open("Profiles"), { _tag: "UpdatedProfileName", id: work, value: "Atelier" })
  const rename = sendCommand({ _tag: "RenameProfile", id: work, name: "Atelier" })
  const leavings = [{ _tag: "LeftProfileName" }, { _tag: "UpdatedProfileName", id: home, value: "M" }, closed] as const
  // Leaving the field, typing in another profile's field and closing the layer each send the
  // pending name. toContainEqual allows other commands beside it.
  for (const message of leavings) expect(ran(Settings, typing, message)).toContainEqual(rename)
  // Escape drops the draft and returns no commands at all, so the name is not sent.
  const [dropped, commands] = Settings.update(typing, { _tag: "TookBack" })
  expect([dropped.nameDraft, commands]).toEqual([null, undefined])
})

test("each Escape takes back one thing, and the last one is for the dialog", () => {
  // Builds up six things to take back. They are taken back in the reverse of this order, which
  // stepBack sets by its own checks and not by remembering what came last.
  const waiting = after(
    Settings,
    open("Extensions"),
    { _tag: "ChangedSearchEngine", name: "Custom" },
    { _tag: "ClickedClear" },
    { _tag: "SearchedMods", value: "site" },
    { _tag: "ViewedListing", id: "vesk.read", site: "" },
    { _tag: "EditedManifest", value: "{" },
    { _tag: "ClickedRemove", key: "an extension" },
  )
  // Lists what is held in the order in which stepBack lets go of it, so that each press changes
  // just the next entry.
  const heldBy = ({ extensions, clearStep, searchDraft }: typeof waiting) => [
    extensions.removing,
    extensions.draft,
    extensions.listing,
    extensions.query,
    clearStep,
    searchDraft,
  ]
  const left = ["an extension", "{", "vesk.read", "site", "Confirming", ""]
  const taken = [null, null, null, "", "Choosing", null]
  let model = waiting
  // After a number of presses, that many entries are taken back and the rest are untouched: at
  // step 2 the removal and the draft are null while the listing still stands.
  for (const step of left.keys()) {
    expect(heldBy(model)).toEqual([...taken.slice(0, step), ...left.slice(step)])
    model = Settings.update(model, { _tag: "TookBack" })[0]
  }
  // With everything taken back stepBack gives null, the sign that the next Escape belongs to the
  // dialog.
  expect([heldBy(model), stepBack(model)]).toEqual([taken, null])
})
