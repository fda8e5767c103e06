import { expect, test } from "vitest"
import { clampSidebarWidth, nextAddressBar } from "./layout.ts"

test("the sidebar keeps a whole width within its limits", () => {
  expect([100, 300.5, 1000].map(clampSidebarWidth)).toEqual([200, 301, 440])
})

test("the address bar skips the unified bar where the system draws the window buttons", () => {
  expect((["Sidebar", "TopBar", "Unified"] as const).map((place) => nextAddressBar(place, true))).toEqual([
    "TopBar",
    "Unified",
    "Sidebar",
  ])
  expect((["Sidebar", "TopBar", "Unified"] as const).map((place) => nextAddressBar(place, false))).toEqual([
    "TopBar",
    "Sidebar",
    "TopBar",
  ])
})
