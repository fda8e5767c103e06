/*
 * Tests the browser import sheet from two sides. The Enter tests run messages through the layer
 * and compare the commands that come out; the rest call the functions that word labels, titles and
 * summaries. The helpers build profiles and states, so that a test spells out only what matters to
 * it.
 */
import type { BrowserState, ChromiumImport as ChromiumImportState, ChromiumProfile } from "@ferrune/protocol"
import { describe, expect, test } from "vitest"
import { someState } from "../../../../../packages/protocol/src/testing.ts"
import { sendCloseOverlay, sendCommand } from "../../bridge/index.ts"
import { after, changed, ran } from "../layer/testing.ts"
import { ChromiumImport, chromiumDoneSummary, chromiumDoneTitle, chromiumImportLabel, profileLabel } from "./index.ts"

/**
 * By default a profile has both bookmarks and history; tests take one away to reach the empty
 * cases.
 */
const profile = (id: string, over: Partial<ChromiumProfile> = {}): ChromiumProfile => ({
  id,
  browser: "Chrome",
  name: id,
  bookmarks: 3,
  bookmarksProblem: null,
  history: true,
  ...over,
})
const showing = (chromiumImport: ChromiumImportState): BrowserState =>
  someState({ overlay: { _tag: "ChromiumImport" }, chromiumImport })
const ready = (...profiles: ReadonlyArray<ChromiumProfile>) => changed(showing({ _tag: "Ready", profiles }))
/**
 * A finished import that brought nothing and met no problem. Tests lay their own counts over it.
 */
const done = { _tag: "Done", browser: "Edge", pinned: 0, skipped: 0, history: 0, problems: [] } as const

const importing = (profileId: string, bookmarks: boolean, history: boolean) =>
  sendCommand({ _tag: "ImportFromChromium", selection: { profileId, bookmarks, history } })

describe("Enter", () => {
  test("imports what is picked, once, of the profile that was chosen last", () => {
    // History is left out before profile b is chosen, and the selection for b still lacks it: what
    // is left out belongs to the sheet, not to one profile.
    const model = after(
      ChromiumImport,
      ready(profile("empty", { bookmarks: 0, history: false }), profile("a"), profile("b")),
      { _tag: "ClickedHistory" },
      { _tag: "ClickedProfile", id: "b" },
    )
    const [next, commands] = ChromiumImport.update(model, { _tag: "PressedEnter" })
    expect(commands).toEqual([importing("b", true, false)])
    // The first Enter has already asked for the import, so neither a second Enter nor a click on a
    // card runs another command.
    expect(ran(ChromiumImport, next, { _tag: "PressedEnter" })).toEqual([])
    expect(ran(ChromiumImport, next, { _tag: "ClickedBookmarks" })).toEqual([])
  })

  test("does nothing with nothing picked, and closes where nothing is left to do", () => {
    // Here there are bookmarks to bring but they were clicked away, so Enter waits for a choice
    // instead of closing.
    const none = after(ChromiumImport, ready(profile("a", { history: false })), { _tag: "ClickedBookmarks" })
    expect(ran(ChromiumImport, none, { _tag: "PressedEnter" })).toEqual([])
    // In contrast, a profile without anything to bring and a finished import leave nothing to
    // choose, so Enter closes the sheet.
    for (const state of [ready(profile("a", { bookmarks: 0, history: false })), changed(showing(done))])
      expect(ran(ChromiumImport, after(ChromiumImport, state), { _tag: "PressedEnter" })).toEqual([sendCloseOverlay])
  })
})

test("a profile is named apart only where its browser has another one", () => {
  // Two Chrome profiles need their names to be told apart, while the single Edge one goes by its
  // browser alone.
  const profiles = [profile("Ada"), profile("Work"), profile("x", { browser: "Edge" })]
  expect(profiles.map((one) => profileLabel(one, profiles))).toEqual(["Chrome · Ada", "Chrome · Work", "Edge"])
})

// The count of 1204 also shows that thousands are grouped in the label.
test.each([
  [true, true, "Import 1,204 Bookmarks & History"],
  [false, true, "Import History"],
  [false, false, "Nothing Picked"],
])("the strong button says what it will bring (%s, %s)", (bookmarks, history, label) => {
  expect(chromiumImportLabel({ profileId: "a", bookmarks, history }, profile("a", { bookmarks: 1204 }))).toBe(label)
})

// Titles depend on two things, whether anything came over and whether there were problems, and the
// four rows cover each pairing. Singular and plural are covered along the way by counts of 1 and
// 2.
test.each([
  [
    { pinned: 1, history: 2 },
    "You’re moved in",
    "1 bookmark to Pinned, in “Imported from Edge” and 2 pages of history",
  ],
  [{ history: 1, problems: ["x"] }, "You’re mostly moved in", "Brought over 1 page of history."],
  [{ problems: ["x"] }, "Nothing came over", "Nothing was added to Ferrune."],
  [{ skipped: 2 }, "Already here", "so nothing was added."],
])("the end of %j is told as it was", (over, title, summary) => {
  expect(chromiumDoneTitle({ ...done, ...over })).toBe(title)
  // Only a part of the summary is compared, so a row may give just the words that matter to it.
  expect(chromiumDoneSummary({ ...done, ...over })).toContain(summary)
})
