import type { ProfileDownload } from "@ferrune/engine"
import { expect, test } from "vitest"
import type { PartitionContext } from "../gate/partition-context.ts"
import { makeDownloads } from "./downloads.ts"

test("an extension hears of a download's beginning and end, also when both came before the list was read", () => {
  const told: Array<unknown> = []
  let list: ReadonlyArray<ProfileDownload> = []
  const extension = {
    has: () => true,
    tell: (event: string, { id, state }: { id: number; state: unknown }) => told.push([event, id, state]),
  }
  const profile = { downloads: { list: () => list } }
  const { refresh } = makeDownloads({
    profile,
    isPrivate: false,
    all: () => [extension],
  } as unknown as PartitionContext)
  const change = (...downloads: ReadonlyArray<Partial<ProfileDownload>>) => {
    list = downloads.map(
      (download) => ({ url: "https://a.example/b", path: "/none", startedAt: 0, ...download }) as never,
    )
    refresh()
  }
  // The first refresh only records what is there. Without this empty one, `small` would belong to
  // that record and nothing would be told of it.
  change()
  // `small` is already complete when it is first seen, yet has to be told as begun and then as
  // ended.
  change({ id: "small", state: "Completed" })
  change({ id: "small", state: "Completed" }, { id: "large", state: "Progressing" })
  change({ id: "small", state: "Completed" }, { id: "large", state: "Interrupted" })

  const ended = (current: string) => ({ previous: "in_progress", current })
  // The numbers are hashes of the ids, so they are taken from the two `onCreated` events, at 0 and
  // 2, instead of being written out.
  const [small, large] = [told[0], told[2]].map((event) => (event as ReadonlyArray<unknown>)[1])
  expect(told).toEqual([
    ["downloads.onCreated", small, "in_progress"],
    ["downloads.onChanged", small, ended("complete")],
    ["downloads.onCreated", large, "in_progress"],
    ["downloads.onChanged", large, ended("interrupted")],
  ])
})

test("an extension saves no hidden file, and none outside the downloads", async () => {
  const started: Array<unknown> = []
  // The count of started paths serves as the new download's id, as `start` needs a string to make
  // a number from.
  const downloads = { list: () => [], start: async ({ path }: { path: string }) => `${started.push(path)}` }
  const { api } = makeDownloads({ profile: { downloads }, all: () => [] } as unknown as PartitionContext)
  const save = async (filename: string) =>
    api["downloads.download"]!({} as never, { url: "https://a.example/b", filename })
  // These are a hidden file at the top, in a folder and after a backslash, then a step upwards at
  // the beginning and in the middle, then absolute paths with a slash and with a drive.
  for (const name of [".profile", "notes/.hidden", "a\\.b", "../a", "a/../b", "/a", "C:\\a"])
    await expect(save(name), name).rejects.toThrow("Invalid filename")
  // A dot within a name is allowed; only one at the beginning of a part of the path is refused.
  await save("notes/a.b.txt")
  expect(started).toEqual(["notes/a.b.txt"])
})

test("only downloads that meet every condition are found", async () => {
  // The path of this test file is used because a complete download gets its end time from a file
  // that exists. `broken` has no end time, so no condition about the end can find it.
  const list = [
    { id: "whole", state: "Completed", path: import.meta.filename },
    { id: "broken", state: "Interrupted", path: "/none" },
  ].map((download) => ({ url: `https://a.example/${download.id}`, startedAt: 0, ...download }))
  const { api } = makeDownloads({
    profile: { downloads: { list: () => list } },
    all: () => [],
  } as unknown as PartitionContext)
  const found = async (query: object) =>
    ((await api["downloads.search"]!({} as never, query)) as ReadonlyArray<{ url: string }>).map(({ url }) =>
      url.slice("https://a.example/".length),
    )
  const [past, future] = ["1990-01-01", "2990-01-01"]
  expect(await found({ endedBefore: past })).toEqual([])
  expect(await found({ endedAfter: past })).toEqual(["whole"])
  // A string of digits is read as milliseconds, here a moment in 2001, which is before the file
  // was last written.
  expect(await found({ endedAfter: "1000000000000" })).toEqual(["whole"])
  // Both downloads started at 0, which is 1970 and so before 1990; the condition on the end is
  // what leaves out `broken`.
  expect(await found({ endedBefore: future, startedBefore: past })).toEqual(["whole"])
  // `broken` has no file either, but one that never completed is not counted as gone.
  expect(await found({ exists: false })).toEqual([])
  expect(await found({ error: "NETWORK_FAILED" })).toEqual(["broken"])
  expect(await found({ query: ["-whole"], urlRegex: "a.example" })).toEqual(["broken"])
  expect(await found({ urlRegex: "b.example" })).toEqual([])
})

test("a download has the same number after the next start, also when others have come", async () => {
  // Each call makes the downloads anew, as a start of the browser would, so nothing counted in
  // memory could carry the numbers over.
  const numbersOf = async (...names: ReadonlyArray<string>) => {
    const list = names.map((id) => ({ id, url: `https://a.example/${id}`, state: "Interrupted", startedAt: 0 }))
    const { api } = makeDownloads({
      profile: { downloads: { list: () => list } },
      all: () => [],
    } as unknown as PartitionContext)
    const items = (await api["downloads.search"]!({} as never, {})) as ReadonlyArray<{ id: number; url: string }>
    return Object.fromEntries(items.map(({ id, url }) => [url, id]))
  }
  const before = await numbersOf("tax", "photos")
  expect(await numbersOf("new", "photos", "tax")).toMatchObject(before)
  expect(new Set(Object.values(before)).size).toBe(2)
})
