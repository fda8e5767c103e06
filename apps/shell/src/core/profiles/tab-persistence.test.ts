import * as fs from "node:fs"
import { join } from "node:path"
import {
  DEFAULT_PROFILE_ID,
  FolderId,
  folderNode,
  GroupId,
  ProfileId,
  SplitId,
  type TabId,
  tabNode,
} from "@ferrune/protocol"
import { Effect } from "effect"
import { describe, expect, it } from "vitest"
import type { ProfileRecord } from "../state/records.ts"
import { snapshotName } from "../storage/snapshots.ts"
import { inFolder } from "../storage/storage-fixture.ts"
import { historyOver, startRun } from "./persistence-fixture.ts"
import { closedText, sidebarText } from "./sidebar-text.ts"

const office = ProfileId.make("office")
type Run = Effect.Success<ReturnType<typeof startRun>>

const pictureOf = (run: Run) =>
  run.profiles.map((profile) => [sidebarText(profile, run.tabs), closedText(profile.closed), profile.activeTabId])

/** Two profiles with some of everything that a sidebar holds. */
const furnish = ({ addTab, tabs, profiles }: Run) => {
  const [home, office] = profiles as [ProfileRecord, ProfileRecord]
  const add = (profile: ProfileRecord, zone: "Favorite" | "Pinned" | "Today", name: string) =>
    addTab(profile, zone, { url: `https://${name}.example/`, title: name, name: zone === "Today" ? null : name })
  add(home, "Favorite", "mail")
  const [wiki, docs, loose] = ["wiki", "docs", "loose"].map((name) => add(home, "Pinned", name).id) as [
    TabId,
    TabId,
    TabId,
  ]
  const inner = folderNode(FolderId.make("inner"), "Inner", [tabNode(docs)], true)
  home.dispatch({
    _tag: "SetPinned",
    tree: [folderNode(FolderId.make("outer"), "Outer", [tabNode(wiki), inner]), tabNode(loose)],
  })
  const [news, maps, gone] = ["news", "maps", "gone"].map((name) => add(home, "Today", name)) as Array<
    ReturnType<typeof add>
  >
  news!.history = historyOver("https://a.example/", "https://news.example/")
  news!.lastShown = 42
  home.dispatch({ _tag: "Select", id: news!.id })
  home.dispatch({ _tag: "Split", id: maps!.id, side: "Left", splitId: SplitId.make("pair") })
  home.dispatch({
    _tag: "Close",
    id: gone!.id,
    keep: false,
    closed: {
      zone: "Today",
      index: 0,
      url: gone!.url,
      title: "",
      favicon: null,
      history: historyOver("https://b.example/"),
    },
  })
  const grouped = [add(home, "Today", "one"), add(office, "Today", "two")].map(({ id }) => id)
  tabs.groups = [{ id: GroupId.make("g"), name: "Trip", color: "Pink", collapsed: true, tabs: grouped }]
  office.dispatch({ _tag: "Select", id: grouped[1]! })
}

it("brings everything back as it was, and writes nothing that is there already", () =>
  inFolder(
    Effect.fnUntraced(function* (folder) {
      const ids = [DEFAULT_PROFILE_ID, office]
      const first = yield* startRun(folder, ids)
      expect(first.wholes).toEqual([false, false])
      furnish(first)
      const left = pictureOf(first)
      first.quit()

      const files = ["sidebar.json", "closed-tabs.json", "profiles/office/sidebar.json"].map((name) =>
        join(folder, name),
      )
      const written = files.map((file) => fs.statSync(file).ino)
      const second = yield* startRun(folder, ids)
      expect(second.wholes).toEqual([true, true])
      expect(pictureOf(second).map(([sidebar, closed]) => [sidebar, closed])).toEqual(
        left.map(([sidebar, closed]) => [sidebar, closed]),
      )
      expect(second.tabs.groups.map(({ tabs, ...group }) => [group, tabs.length])).toEqual([
        [{ id: "g", name: "Trip", color: "Pink", collapsed: true }, 2],
      ])
      second.quit()
      expect(files.map((file) => fs.statSync(file).ino)).toEqual(written)
    }),
  ))

describe("an odd sidebar.json", () => {
  const split = (size: number, more: object = {}) => ({ zone: "Today", split: { id: "s", size }, ...more })
  const group = { id: "g", name: "G", color: "Red", collapsed: false }
  const folder = { kind: "Folder", id: "f", name: "F", collapsed: false }

  const cases: Record<string, { entries: ReadonlyArray<object>; sizes?: ReadonlyArray<number>; topLevel?: number }> = {
    "with sizes that don't add up": { entries: [split(2), split(1), split(1)], sizes: [0.5, 0.25, 0.25] },
    "with a split of five": { entries: [1, 1, 1, 1, 1].map((size) => split(size)), sizes: [0.25, 0.25, 0.25, 0.25] },
    "with a lone pane": { entries: [split(1), { zone: "Today" }] },
    "with a split of favourites": { entries: [split(1, { zone: "Favorite" }), split(1, { zone: "Favorite" })] },
    "with a pane that is grouped": { entries: [split(1, { group }), split(1)] },
    "with a folder after its tab": { entries: [{ zone: "Pinned", folder: "f" }, folder, folder], topLevel: 2 },
  }

  it.each(Object.entries(cases))("%s", (_, { entries, sizes, topLevel = 0 }) =>
    inFolder(
      Effect.fnUntraced(function* (folder) {
        const saved = entries.map((entry, index) =>
          "kind" in entry ? entry : { url: `https://${index}.example/`, ...entry },
        )
        fs.writeFileSync(join(folder, "sidebar.json"), JSON.stringify(saved))
        const run = yield* startRun(folder, [DEFAULT_PROFILE_ID])
        const [profile] = run.profiles
        expect(profile?.splits.map((found) => found.sizes)).toEqual(sizes === undefined ? [] : [sizes])
        expect(profile?.pinnedTree).toHaveLength(topLevel)
        expect(profile?.activeTabId).toBe("1")
      }),
    ),
  )
})

it("keeps the pins as they were before the first loss of a burst", () =>
  inFolder(
    Effect.fnUntraced(function* (folder) {
      const run = yield* startRun(folder, [DEFAULT_PROFILE_ID])
      const [profile] = run.profiles as [ProfileRecord]
      const pins = ["a", "b"].map((name) => run.addTab(profile, "Pinned", { url: `https://${name}.example/` }))
      for (const { id } of pins) profile.dispatch({ _tag: "Close", id, keep: false })
      run.quit()
      const recovery = JSON.parse(fs.readFileSync(join(folder, "pinned-recovery.json"), "utf8"))
      expect(recovery.map(({ url }: { url: string }) => url)).toEqual(["https://a.example/", "https://b.example/"])
    }),
  ))

it("removes the pictures of tabs that are gone", () =>
  inFolder(
    Effect.fnUntraced(function* (folder) {
      const [kept, gone] = ["https://kept.example/", "https://gone.example/"].map(snapshotName) as [string, string]
      fs.mkdirSync(join(folder, "snapshots"))
      for (const name of [kept, gone]) fs.writeFileSync(join(folder, "snapshots", name), "picture")
      fs.writeFileSync(join(folder, "sidebar.json"), '[{"url":"https://kept.example/","zone":"Today"}]')
      yield* startRun(folder, [DEFAULT_PROFILE_ID])
      yield* Effect.promise(() => expect.poll(() => fs.readdirSync(join(folder, "snapshots"))).toEqual([kept]))
    }),
  ))

it("leaves nothing of a private profile on the disk", () =>
  inFolder(
    Effect.fnUntraced(function* (folder) {
      const run = yield* startRun(folder, [ProfileId.make("private-0a1b2c3d")])
      const [profile] = run.profiles as [ProfileRecord]
      run.addTab(profile, "Today", { url: "https://secret.example/" })
      profile.history = [{ url: "https://secret.example/", title: "", favicon: null, lastVisit: 1 }]
      run.persistence.historyChanged(profile)
      expect(yield* run.persistence.checkpoint).toBe(true)
      run.quit()
      expect(fs.readdirSync(folder)).toEqual([])
    }),
  ))

it("erases what was cleared from the backups too", () =>
  inFolder(
    Effect.fnUntraced(function* (folder) {
      const run = yield* startRun(folder, [DEFAULT_PROFILE_ID])
      const [profile] = run.profiles as [ProfileRecord]
      const visit = (url: string) => ({ url, title: "", favicon: null, lastVisit: 1 })
      for (const history of [[visit("https://one.example/")], [visit("https://two.example/")]]) {
        profile.history = history
        run.persistence.historyChanged(profile)
        run.persistence.flush()
      }
      profile.history = []
      expect(yield* run.persistence.erase(profile, "History")).toBe(true)
      const texts = ["history.json", "history.json.bak"].map((name) => fs.readFileSync(join(folder, name), "utf8"))
      expect(texts).toEqual(["[]", "[]"])
    }),
  ))
