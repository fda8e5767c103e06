/*
 * Checks through the fixture's recorded calls that the notice is told only of changes.
 */
import { expect, it } from "vitest"
import { inBrowser } from "../browser-fixture.ts"
import { keepAgentsInSight } from "./agent-notice.ts"

it(
  "tells of agents above a page that fills the screen, for as long as both last",
  inBrowser(function* (browser) {
    keepAgentsInSight(browser)
    const { id } = browser.add("Today")
    const change = (clients: number, fullScreenTab: typeof id | null) => {
      browser.tabs.agent = { enabled: true, clients, driving: [] }
      browser.tabs.fullScreenTab = fullScreenTab
      for (const hear of browser.window.changeListeners) hear()
    }
    // Four changes make two calls: the first has no full-screen tab, so the label stays null; the
    // second sets it; the third repeats it; the fourth has no agents and clears it.
    for (const [clients, tab] of [
      [1, null],
      [1, id],
      [1, id],
      [0, id],
    ] as const)
      change(clients, tab)
    yield* browser.pass()
    expect(browser.called("keepNotice").map(([, text]) => text)).toEqual([
      "Agent connected · 0 tabs · Press Esc to reach Stop",
      null,
    ])
  }),
)
