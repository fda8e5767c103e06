/*
 * Checks how the list of profiles survives its trip to text and back: what reading salvages from
 * damaged or odd input, which profile ends up active, and how whole the text is judged to be. The
 * private profile must never reach the saved form.
 */
import { ProfileId, ThemeId } from "@ferrune/protocol"
import { expect, it } from "vitest"
import { privateProfileId, privateProfileMeta } from "./private-profile.ts"
import {
  encodeSavedProfiles,
  type ProfileMeta,
  readableProfiles,
  readProfiles,
  savedProfilesOf,
} from "./saved-profiles.ts"

const sky = ThemeId.make("sky")
const meta = (id: string): ProfileMeta => ({
  id: ProfileId.make(id),
  name: id,
  themeId: sky,
  icon: { _tag: "Emoji", emoji: "🦊" },
})

// Each row gives the stored profiles, the stored active id, then the ids, the active id and the
// readability expected. In the row of folder names every id is refused, so the list falls back to
// the default profile.
it.each<[string, Array<unknown>, unknown, Array<string>, string, string]>([
  ["all of them", [meta("default"), meta("b")], "b", ["default", "b"], "b", "Whole"],
  ["an active one that is gone", [meta("a"), meta("b")], "c", ["a", "b"], "a", "Whole"],
  ["no active one", [meta("a")], undefined, ["a"], "a", "Partial"],
  ["a damaged one", [{ ...meta("a"), icon: null }, meta("b")], "a", ["b"], "b", "Partial"],
  ["ids that name other folders", ["", ".", "..", "../x", "x\\y"].map(meta), "..", ["default"], "default", "Partial"],
  ["a repeated id", [meta("a"), { ...meta("a"), name: "Twin" }], "a", ["a"], "a", "Partial"],
])("reads %s", (_, profiles, active, ids, shown, readability) => {
  const text = JSON.stringify({ profiles, active })
  const read = readProfiles(text, sky)
  // Reading and judging are separate functions over one text, so both are checked together: a text
  // may be "Partial" and still give usable profiles.
  expect([read.profiles.map(({ id }) => id), read.active, readableProfiles(text)]).toEqual([ids, shown, readability])
})

it("starts over with one profile in the active theme", () => {
  const first = { id: "default", name: "Personnel", themeId: sky, icon: { _tag: "Glyph", name: "home" } }
  expect(readProfiles(undefined, sky)).toEqual({ profiles: [first], active: "default" })
  // Both parse as JSON, but neither has the required `profiles` key.
  expect([readableProfiles("[]"), readableProfiles("{}")]).toEqual(["Unreadable", "Unreadable"])
})

it("never writes the private profile", () => {
  const secret = { ...privateProfileMeta(privateProfileId("0a1b2c3d")), private: true }
  const profiles = [{ ...meta("a"), private: false }, { ...meta("b"), private: false }, secret]
  const saved = savedProfilesOf(profiles, secret.id, ProfileId.make("b"))
  expect(saved).toEqual({ profiles: [meta("a"), meta("b")], active: "b" })
  expect(readProfiles(encodeSavedProfiles(saved), sky)).toEqual(saved)
  // Neither the private profile nor "gone" is among the public ones, so the first public profile
  // is taken.
  expect(savedProfilesOf(profiles, secret.id, ProfileId.make("gone")).active).toBe("a")
})
