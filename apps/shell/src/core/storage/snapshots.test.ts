/*
 * Checks that a picture's address changes with each new version, that it leads back to the file,
 * and that only web pages count.
 */
import { expect, it } from "vitest"
import { makeSnapshots, snapshotName, unusedSnapshots } from "./snapshots.ts"

const page = "https://a.example/"

it("gives a page's picture an address that changes with the picture", () => {
  const snapshots = makeSnapshots()
  expect(snapshots.url("/one", page)).toBeNull()
  snapshots.found("/one", [snapshotName(page), "notes.txt"])
  const before = snapshots.url("/one", page)!
  snapshots.taken("/one", page)
  const after = snapshots.url("/one", page)!
  expect(after).not.toBe(before)
  // The version is not part of the lookup, so the older address still finds the file.
  for (const address of [before, after])
    expect(snapshots.file(address)).toEqual({ dir: "/one", name: snapshotName(page) })
  expect(snapshots.url("/two", page)).toBeNull()
  expect(snapshots.file("vesk-snapshot://0123/0")).toBeUndefined()
})

it("keeps pictures of web pages alone", () => {
  const snapshots = makeSnapshots()
  snapshots.taken("/one", "file:///home/notes.html")
  expect(snapshots.url("/one", "file:///home/notes.html")).toBeNull()
  const names = [page, "about:blank", "https://gone.example/"].map(snapshotName)
  // "about:blank" is still open, but its name is unused all the same because only http and https
  // pages keep a picture.
  expect(unusedSnapshots(names, [page, "about:blank"])).toEqual(names.slice(1))
})
