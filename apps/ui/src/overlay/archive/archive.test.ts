/*
 * Checks the order in which an archive search lists its tabs, and that the highlight survives a
 * list that gets shorter. Both tests share three tabs whose titles also serve as their ids.
 */
import { type ArchivedTab, ArchivedTabId, type BrowserState } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { someState } from "../../../../../packages/protocol/src/testing.ts"
import { sendCommand } from "../../bridge/index.ts"
import { Archive } from "./archive.tsx"
import { searchArchive } from "./matches.ts"

const tabs = ["Maps", "Mail", "Roadmap"].map(
  (title): ArchivedTab => ({
    id: ArchivedTabId.make(title),
    url: `https://${title.toLowerCase()}.example/`,
    title,
    favicon: null,
    archivedAt: 1,
    reason: "Archived",
  }),
)
const withTabs = (some: ReadonlyArray<ArchivedTab>): BrowserState =>
  someState({ overlay: { _tag: "Archive" }, archive: { after: "7Days", tabs: some } })

test("a search lists the best matches first, a blank one everything as it is", () => {
  const titles = (query: string) => searchArchive(tabs, query).map(({ title }) => title)
  // Mail has no "map" in one piece and still matches, but comes last. "mail.ex" is in no title, so
  // that search has to look at the address too.
  expect([titles(" "), titles("map"), titles("mail.ex")]).toEqual([
    ["Maps", "Mail", "Roadmap"],
    ["Maps", "Roadmap", "Mail"],
    ["Mail"],
  ])
})

test("when the highlighted row is forgotten, Enter restores the one that took its place", () => {
  // ArrowUp on the first row wraps to Roadmap at index 2. The next state has two tabs left, so the
  // highlight is pulled back to index 1, which is Mail.
  const messages = [
    { _tag: "ChangedBrowserState", state: withTabs(tabs), at: 1 },
    { _tag: "PressedArrow", key: "ArrowUp" },
    { _tag: "ChangedBrowserState", state: withTabs(tabs.slice(0, 2)), at: 1 },
  ] as const
  const model = messages.reduce((before, message) => Archive.update(before, message)[0], Archive.initial)
  const [, commands] = Archive.update(model, { _tag: "PressedEnter" })
  expect(commands).toEqual([sendCommand({ _tag: "RestoreArchivedTab", id: ArchivedTabId.make("Mail") })])
})
