/*
 * Drives `update` and `primaryAction` with hand-built browser states and checks what comes back:
 * the next model at index 0, the commands at 1 and the final outcome at 2. Most models start from
 * `at`, which feeds a state message through `update` and then puts the model on the wanted step.
 * No timer runs, since the end of a step's exit is sent by hand as `entered`.
 */
import type { ArcLibrary, BrowserState, ChromiumProfile } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { someState } from "../../../../../../packages/protocol/src/testing.ts"
import { sendAction, sendCommand } from "../../../bridge/index.ts"
import { type Model, primaryAction, shownSteps } from "./steps.ts"
import { initial, type Message, update } from "./update.ts"

const live = { rehearsing: false }
const library: ArcLibrary = {
  favorites: [{ id: "a", url: "https://a.example/", title: "A", favicon: null, folders: [] }],
  spaces: [],
  cookies: { count: 3, sites: 2 },
  extensions: [],
}
const profile: ChromiumProfile = {
  id: "1",
  browser: "Chrome",
  name: "Ada",
  bookmarks: 2,
  bookmarksProblem: null,
  history: true,
}
/**
 * The defaults leave both imports ready with something to bring in and the browser not yet the
 * default, so a test overrides just the fields it is about.
 */
const known = (over: Partial<BrowserState> = {}): Message => ({
  _tag: "ChangedBrowserState",
  state: someState({
    usageAsked: false,
    usageSharing: false,
    arcImport: { _tag: "Ready", library },
    chromiumImport: { _tag: "Ready", profiles: [profile] },
    defaultBrowser: false,
    ...over,
  }),
})
/**
 * The step is set directly, without walking through the earlier ones, and the commands of the
 * first state are dropped. `more` is spread last, so it wins over anything before it.
 */
const at = (step: Model["step"], over: Partial<BrowserState> = {}, more: Partial<Model> = {}): Model => ({
  ...update(initial, known(over), live)[0],
  step,
  ...more,
})
const enter: Message = { _tag: "RequestedPrimaryAction" }
const entered: Message = { _tag: "CompletedWaitForStepExit" }

test("a user who never touched the switch agrees by going on, and is told so by its place", () => {
  const share = (enabled: boolean) => sendCommand({ _tag: "SetUsageSharing", enabled })
  expect(update(at("Welcome"), enter, live)[1]).toContainEqual(share(true))
  // The switch is untouched and shows on, so the first click stores false rather than true.
  const declined = update(at("Welcome"), { _tag: "ClickedShareUsage" }, live)[0]
  expect(update(declined, enter, live)[1]).toContainEqual(share(false))
  // Asked before and not sharing: null falls through to `!true || false`, so going on sends false.
  expect(update(at("Welcome", { usageAsked: true }), enter, live)[1]).toContainEqual(share(false))
  // Before a browser state is known there is no choice to report, so the exit wait is the one
  // command.
  expect(update(initial, enter, live)[1]).toHaveLength(1)
})

test("steps without anything to do are left out, even while they are shown", () => {
  const nothing = { arcImport: { _tag: "NotFound" }, chromiumImport: { _tag: "Ready", profiles: [] } } as const
  expect(shownSteps(at("Welcome", { ...nothing, defaultBrowser: true }))).toEqual(["Welcome", "Theme"])
  const searching = at("Arc", { arcImport: { _tag: "Scanning" } })
  // The scan ends with nothing while its step is open, so the step starts to leave with no input.
  // Chromium has no profiles either, which is why `entered` then lands on Theme.
  const [left, commands] = update(searching, known(nothing), live)
  expect([left.leaving, commands?.map(({ name }) => name)]).toEqual([true, ["onboarding/WaitForStepExit"]])
  expect(update(left, entered, live)[0]).toMatchObject({ step: "Theme", leaving: false })
})

// Labels follow from the samples above: one favourite and some cookies give "1 Tab & Sign-ins",
// and history switched off leaves the profile's 2 bookmarks. Theme reads "Start Browsing" once the
// browser is the default, since no step follows it.
test.each<[Model, ReturnType<typeof primaryAction>]>([
  [at("Arc", { arcImport: null }), { kind: "Wait", label: "Looking…" }],
  [at("Arc"), { kind: "Import", label: "Import 1 Tab & Sign-ins" }],
  [at("Arc", {}, { arcTabs: false, arcSignIns: false }), { kind: "Wait", label: "Nothing Picked" }],
  [at("Arc", {}, { importing: true }), { kind: "Wait", label: "Importing…" }],
  [at("Chromium", {}, { chromiumHistory: false }), { kind: "ImportChromium", label: "Import 2 Bookmarks" }],
  [at("Theme"), { kind: "Advance", label: "Continue" }],
  [at("Theme", { defaultBrowser: true }), { kind: "Advance", label: "Start Browsing" }],
  [at("Default"), { kind: "MakeDefault", label: "Make Ferrune the Default" }],
  [at("Default", { defaultBrowserRoute: "Settings" }), { kind: "MakeDefault", label: "Choose Ferrune in Settings" }],
])("Enter does what its step needs (%#)", (model, action) => {
  expect(primaryAction(model)).toEqual(action)
})

test("an import is asked for once, and the last step ends it all", () => {
  const [asked, commands] = update(at("Chromium"), enter, live)
  const selection = { profileId: "1", bookmarks: true, history: true }
  expect(commands).toEqual([sendCommand({ _tag: "ImportFromChromium", selection })])
  // The second Enter finds `chromiumImporting` set, so the action is a wait and no command goes
  // out.
  expect(update(asked, enter, live)).toEqual([asked])
  expect(update(at("Default"), enter, live)[1]).toEqual([sendAction("MakeDefaultBrowser")])
  expect(update(at("Default"), { _tag: "ClickedNotNow" }, live)[2]).toBe("Finished")
})
