/*
 * Checks the archive of closed tabs against a real folder, and the rule that picks tabs for it.
 * `openArchive` builds a store over the folder and opens the profile in it; opening the same
 * folder again shows what was saved, as after a restart. A disk that fails on request covers the
 * case where saving isn't possible. The last test needs neither folder nor store.
 */
import * as fs from "node:fs"
import { ProfileId } from "@ferrune/protocol"
import { Context, Effect, Layer } from "effect"
import { expect, it } from "vitest"
import { archivable, type LeavingTab } from "./archive.ts"
import { ArchiveStore } from "./archive-store.ts"
import { Storage } from "./storage.ts"
import { failingDisk, inFolder, openStorage } from "./storage-fixture.ts"

const profile = ProfileId.make("default")
const tab = (url: string, title = url): LeavingTab => ({ url, title, favicon: "data:," })

const openArchive = Effect.fnUntraced(function* (folder: string, disk?: typeof fs) {
  const storage = Layer.succeed(Storage, yield* openStorage(disk))
  const archives = Context.get(yield* Layer.build(Layer.provide(ArchiveStore.layer, storage)), ArchiveStore)
  yield* archives.open(profile, folder)
  return archives
})

it("keeps each address once, newest first, across a restart", () =>
  inFolder(
    Effect.fnUntraced(function* (folder) {
      const archives = yield* openArchive(folder)
      yield* archives.add(profile, [tab("b"), tab("a", "Old")], "Archived")
      // The address "a" comes up three times in all. The first one of the newest batch wins, so
      // "New" replaces "Old" and "Again" is dropped. The blank page isn't kept.
      yield* archives.add(profile, [tab("a", "New"), tab("c"), tab("a", "Again"), tab("about:blank")], "Cleared")
      yield* archives.setAfter(profile, "7Days")
      // Reads through a second store, so the expected values have to come from the folder and not
      // from the first store's memory.
      const { after, tabs } = (yield* openArchive(folder)).of(profile)
      expect(after).toBe("7Days")
      expect(tabs.map(({ url, title, favicon, reason }) => [url, title, favicon, reason])).toEqual([
        ["a", "New", null, "Cleared"],
        ["c", "c", null, "Cleared"],
        ["b", "b", null, "Archived"],
      ])
      // The entry at index 1 is "c", so "a" and "b" are left.
      yield* archives.forget(profile, archives.of(profile).tabs[1]!.id)
      expect((yield* openArchive(folder)).of(profile).tabs.map(({ url }) => url)).toEqual(["a", "b"])
    }),
  ))

it("lets the oldest go beyond 500", () =>
  inFolder(
    Effect.fnUntraced(function* (folder) {
      const archives = yield* openArchive(folder)
      yield* archives.add(
        profile,
        Array.from({ length: 500 }, (_, index) => tab(`${index}`)),
        "Archived",
      )
      // A batch is listed in its given order, so "0" was the newest and "499" the oldest. The new
      // entry moves all of them down by one: "498" lands at index 499 and "499" falls out.
      yield* archives.add(profile, [tab("new")], "Archived")
      const urls = archives.of(profile).tabs.map(({ url }) => url)
      expect([urls.length, urls[0], urls[499]]).toEqual([500, "new", "498"])
    }),
  ))

it("answers whether leaving tabs are safe", () =>
  inFolder(
    Effect.fnUntraced(function* (folder) {
      const full = yield* openArchive(
        folder,
        failingDisk((_, name) => name === "open"),
      )
      expect(yield* full.add(profile, [tab("a")], "Archived")).toBe(false)
      expect(yield* full.add(profile, [tab("")], "Archived")).toBe(true)
      // The failed save leaves no file behind, not even a partly written one.
      expect(fs.readdirSync(folder)).toEqual([])
      full.close(profile)
      expect(full.of(profile).tabs).toEqual([])
    }),
  ))

it("takes only idle tabs of Today", () => {
  const DAY = 86_400_000
  // With `lastShown` at 0, the time passed as the last argument is also how long the tab has been
  // idle. Exactly seven days is already enough.
  const idle = { zone: "Today", current: false, busy: false, lastShown: 0 } as const
  expect(archivable(idle, "7Days", 7 * DAY)).toBe(true)
  expect(archivable(idle, "7Days", 6 * DAY)).toBe(false)
  // Each case changes a single field, so each one alone must keep the tab, even after 400 days.
  for (const kept of [{ zone: "Pinned" }, { current: true }, { busy: true }] as const)
    expect(archivable({ ...idle, ...kept }, "7Days", 400 * DAY)).toBe(false)
})
