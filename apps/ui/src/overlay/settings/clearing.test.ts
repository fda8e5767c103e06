/*
 * Follows the clearing of browsing data through the Settings layer, by feeding it clicks and
 * browser states and looking at `clearStep` and the commands that come out. A click on Clear leads
 * to a question, the confirmation sends the command, and the outcome is told by the browser's
 * state, not by the click.
 */
import { type BrowserState, type BrowsingData, DEFAULT_BROWSING_DATA } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { someState } from "../../../../../packages/protocol/src/testing.ts"
import { sendCommand } from "../../bridge/index.ts"
import type { LifecycleMessage } from "../layer/index.ts"
import { after, changed, ran } from "../layer/testing.ts"
import { Settings } from "./index.ts"
import type { SettingsMessage } from "./message.ts"
import { clearQuestion } from "./privacy-section.tsx"

/**
 * A browser state as a message, with Settings open at Privacy. A later one with another `clearing`
 * stands for the main process telling how it goes.
 */
const open = (clearing: BrowserState["clearing"] = null) =>
  changed(someState({ overlay: { _tag: "Settings", section: "Privacy" }, clearing }))
const asked = [open(), { _tag: "ClickedClear" }] as const
const confirmed = [...asked, { _tag: "ClickedConfirmClear" }] as const
const stepAfter = (...messages: ReadonlyArray<SettingsMessage | LifecycleMessage>) =>
  after(Settings, ...messages).clearStep

test("what is to be cleared is asked about first, and any other choice takes the question back", () => {
  const command = sendCommand({ _tag: "ClearBrowsingData", data: DEFAULT_BROWSING_DATA })
  expect(ran(Settings, after(Settings, ...asked), { _tag: "ClickedConfirmClear" })).toEqual([command])
  // Confirming without having been asked must send nothing.
  expect(ran(Settings, after(Settings, open()), { _tag: "ClickedConfirmClear" })).toEqual([])
  expect(stepAfter(...asked, { _tag: "ClickedClearRange", range: "Today" })).toBe("Choosing")
  // These are the kinds that are on by default, so a click on each turns everything off and leaves
  // nothing to ask about.
  const none = (["history", "cookies", "cache"] as const).map((kind) => ({ _tag: "ClickedClearKind", kind }) as const)
  expect(stepAfter(open(), ...none, { _tag: "ClickedClear" })).toBe("Choosing")
})

test("it is said to be cleared only once it is, or that it isn't", () => {
  // A state saying `Clearing` has to come first; an outcome counts only as what follows it.
  expect(stepAfter(...confirmed, open("Clearing"))).toBe("Clearing")
  expect(stepAfter(...confirmed, open("Clearing"), open("Cleared"))).toBe("Cleared")
  expect(stepAfter(...confirmed, open("Clearing"), open("Failed"))).toBe("Failed")
  // What an earlier clearing came to says nothing of this one.
  expect(stepAfter(open("Cleared"), asked[1], confirmed[2], open("Cleared"))).toBe("Clearing")
})

// Each row lays its changes over the defaults, so the first one shows what these are: three kinds,
// from the last hour.
test.each<[Partial<BrowsingData>, string]>([
  [{}, "Clear browsing history, cookies and site data and cached images and files from the last hour?"],
  [{ range: "LastWeek", cookies: false }, "Clear browsing history and cached images and files from the last 7 days?"],
  [{ range: "AllTime", history: false, cache: false }, "Clear cookies and site data from all time?"],
  [
    { range: "Today", history: false, cookies: false, cache: false, downloads: true },
    "Clear downloads list from today?",
  ],
])("the question names what goes (%j)", (over, question) => {
  expect(clearQuestion({ ...DEFAULT_BROWSING_DATA, ...over })).toBe(question)
})
