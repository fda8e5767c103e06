/*
 * Checks which addresses open the settings, and at which section. A null section still opens them,
 * while a null result means another page.
 */
import { expect, test } from "vitest"
import { settingsPageOf } from "./settings-page.ts"

// "constructor" guards the lookup by name: on a plain object it would find an inherited member.
test.each([
  ["vesk://settings", null],
  ["chrome://settings/people", "Profiles"],
  [" VESK://SETTINGS/Privacy/ ", "Privacy"],
  ["chrome://settings/constructor", null],
  ["vesk://extensions?id=a/b", "Extensions"],
  ["Vesk://Store/", "Extensions"],
])("%s opens the settings at %s", (address, section) => {
  expect(settingsPageOf(address)).toEqual({ section })
})

test.each(["chrome://settings/content/cookies", "chrome://history", "https://settings/", "vesk://store/a"])(
  "%s is no settings page",
  (address) => {
    expect(settingsPageOf(address)).toBeNull()
  },
)
