/*
 * Checks that a new profile's name and icon avoid those in use, and that a step past either end
 * gives null.
 */
import { expect, test } from "vitest"
import { nextProfileIcon, nextProfileName, profileStep } from "./next-profile.ts"
import { PROFILE_GLYPHS, type ProfileIcon } from "./sidebar.ts"

test("a new profile gets a name and an icon that no other has", () => {
  expect([[], ["Work", "Home"], ["Profile 2"]].map(nextProfileName)).toEqual(["Profile 1", "Profile 3", "Profile 3"])

  const glyphs = PROFILE_GLYPHS.map((name): ProfileIcon => ({ _tag: "Glyph", name }))
  expect(nextProfileIcon([{ _tag: "Emoji", emoji: "🌵" }])).toEqual({ _tag: "Glyph", name: "home" })
  // With index 2 left out, "code" is the first free glyph; with all sixteen taken, the answer
  // falls back to "star".
  expect(nextProfileIcon(glyphs.toSpliced(2, 1))).toEqual({ _tag: "Glyph", name: "code" })
  expect(nextProfileIcon(glyphs)).toEqual({ _tag: "Glyph", name: "star" })
})

test("switching profiles stops at both ends", () => {
  expect([profileStep(0, 3, -1), profileStep(1, 3, 1), profileStep(2, 3, 1)]).toEqual([null, 2, null])
})
