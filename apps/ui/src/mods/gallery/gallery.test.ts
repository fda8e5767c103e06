/*
 * Checks that the gallery's manifests pass the protocol's own parser, that searches find the
 * expected samples in order, and that a sample is aimed at the site it is given.
 */
import { modProblem, parseMod } from "@ferrune/protocol"
import { Result } from "effect"
import { expect, test } from "vitest"
import { galleryManifestFor, galleryMods, gallerySearch } from "./index.ts"

test("every sample can be installed as it is written", () => {
  // Each sample yields null or the text of its problem, so a failing comparison shows which one
  // broke and why.
  const problems = galleryMods.map(({ manifest }) => {
    const parsed = parseMod(JSON.stringify(manifest))
    return Result.isFailure(parsed) ? String(parsed.failure) : modProblem(parsed.success)
  })
  expect(problems).toEqual(galleryMods.map(() => null))
})

// A number stands for how many samples are found, a list for their names in gallery order.
test.each([
  ["", 9],
  ["sidebar", ["Rome weather", "Hacker News", "Focus tracker", "Clean print"]],
  ["palette", ["Hacker News", "Focus tracker", "Drive shortcuts"]],
  ["new tab", ["Hacker News", "Focus tracker", "Drive shortcuts"]],
  ["  TOOLBAR ", ["Focus tracker"]],
  ["nothing of the kind", []],
])("searching for %j finds what goes there", (query, found) => {
  const names = gallerySearch(query).map(({ manifest }) => manifest.name)
  expect(typeof found === "number" ? names.length : names).toEqual(found)
})

// The Drive sample changes no site, so it must not gain any content.
test("a sample for a site is aimed at the user's", () => {
  expect(galleryManifestFor("vesk.read", " WWW.News.Example ")?.content?.host).toBe("news.example")
  expect(galleryManifestFor("vesk.drive", "news.example")?.content).toBeUndefined()
  expect(galleryManifestFor("unknown", "news.example")).toBeUndefined()
})
