/*
 * Checks what an agent's view leaves out, using one state that mixes an open and a private
 * profile. The fixtures give entries that must stay hidden ids of their own, so searching the
 * serialised view finds a leak in whatever field it occurs. One test keeps the private profile in
 * the background, the next puts it on screen, and the last adds a field that no list names.
 */
import { DownloadId, ProfileId, type RazaziVav, RazaziVavId, SplitId, TabId } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { someProfile, someState, someTab } from "../../../../../packages/protocol/src/testing.ts"
import { agentView } from "./agent-view.ts"

const secret = ProfileId.make("private-12345678")
const download = (id: string) => ({
  id: DownloadId.make(id),
  name: id,
  url: "",
  state: "Completed" as const,
  receivedBytes: 1,
  totalBytes: 1,
  startedAt: 0,
})
const vav = (id: string, profile: ProfileId): RazaziVav => ({
  id: RazaziVavId.make(id),
  profile,
  url: "",
  title: "",
  favicon: null,
  loading: false,
  canGoBack: false,
  canGoForward: false,
  toast: null,
})
const split = (id: string, ...tabs: ReadonlyArray<string>) => ({
  id: SplitId.make(id),
  tabs: tabs.map((tab) => TabId.make(tab)),
  sizes: [0.5, 0.5],
})

const open = someProfile()
const seen = { tab: (id: TabId) => id === "1" || id === "2", download: (id: DownloadId) => id === "open" }
/**
 * Tabs 8 and 9 are unseen and 1 and 2 are seen, so split "a" must go and "b" must stay. Likewise
 * the first razaziVav belongs to the private profile and the second to the open one.
 */
const state = someState({
  profiles: [open, someProfile({ id: secret, private: true, tabs: [someTab("9")], activeTabId: TabId.make("9") })],
  tabs: [someTab("1")],
  activeTabId: TabId.make("1"),
  closedTabs: 3,
  downloads: [download("secret"), download("open")],
  razaziVavs: [vav("1", secret), vav("2", open.id)],
  splits: [split("a", "8", "9"), split("b", "1", "2")],
})

test("agents see nothing of a private profile in the background", () => {
  const view = agentView(state, seen)
  expect(JSON.stringify(view)).not.toMatch(/secret|"[89]"/)
  expect(view).toMatchObject({ tabs: state.tabs, closedTabs: 3, razaziVavs: [{ id: "2" }], splits: [{ id: "b" }] })
  expect(view.downloads.map(({ id }) => id)).toEqual(["open"])
})

test("with a private profile on screen, agents see the settings alone", () => {
  const shown = {
    ...state,
    activeProfileId: secret,
    tabs: [someTab("9")],
    activeTabId: TabId.make("9"),
    renamingTab: TabId.make("9"),
    overlay: { _tag: "Palette", mode: "NewTab" } as const,
  }
  const view = agentView(shown, seen)
  // The private profile's own id may still appear, as the view keeps activeProfileId and an entry
  // for each profile.
  expect(JSON.stringify(view)).not.toMatch(/secret"|"[89]"|Palette/)
  expect(view).toMatchObject({ tabs: [], activeTabId: null, closedTabs: 0, themes: state.themes })
})

test("what isn't listed for agents stays unseen", () => {
  // The cast lets in a field that the state's type lacks; the view copies by name, so it is
  // dropped.
  expect(agentView({ ...state, history: ["secret"] } as never, seen)).not.toHaveProperty("history")
})
