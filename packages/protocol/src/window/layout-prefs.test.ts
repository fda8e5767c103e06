import { expect, test } from "vitest"
import { changedLayout, type LayoutPrefs } from "./layout-prefs.ts"

const preferences: LayoutPrefs = {
  sidebarWidth: 260,
  sidebarVisible: true,
  addressBar: "Sidebar",
  windowOpacity: 1,
  confirmQuit: true,
  memorySaver: "Balanced",
  betaUpdates: false,
  searchEngine: { _tag: "Custom", template: "https://a.example/?q=%s" },
  windowButtonsShown: true,
  appIcon: "Default",
}

test("only a patch that changes something gives new preferences", () => {
  const sameEngine = { ...preferences.searchEngine }
  expect(changedLayout(preferences, { sidebarWidth: 260, searchEngine: sameEngine })).toBeUndefined()
  expect(changedLayout(preferences, { appIcon: "Gold" })).toEqual({ ...preferences, appIcon: "Gold" })
  const searchEngine = { _tag: "Custom", template: "https://b.example/?q=%s" } as const
  expect(changedLayout(preferences, { searchEngine })).toEqual({ ...preferences, searchEngine })
})
