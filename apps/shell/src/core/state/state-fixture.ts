import type { TestBrowser } from "../browser-fixture.ts"
import { makeCommands } from "../commands.ts"
import { makePreferences } from "./preferences.ts"
import { makePublishing } from "./publishing.ts"

/** Lets the browser put its state together and tell it. */
export const publishing = (browser: TestBrowser): void => {
  Object.assign(browser.desktop, {
    appearance: () => "Light",
    version: "1.0.0",
    defaultBrowserRoute: "Direct",
  })
  Object.assign(browser.window.host, { translucency: () => "Live" })
  Object.assign(browser.downloads, { list: () => [], privateIds: () => new Set() })
  for (const profile of browser.profiles.all) Object.assign(profile.session.extensions, { list: () => [] })
  Object.assign(browser.window, makePublishing(browser))
}

/** Lets the browser be commanded in earnest. */
export const commanding = (browser: TestBrowser): void => {
  publishing(browser)
  Object.assign(browser.windows, { focusedWindow: () => undefined })
  Object.assign(browser.window, makePreferences(browser))
  Object.assign(browser.commands, makeCommands(browser))
}
