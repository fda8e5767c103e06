import type { TestBrowser } from "../browser-fixture.ts"
import { makeCommands } from "../commands/commands.ts"
import { makeProfiles } from "../profiles/profiles.ts"
import { makeTabRows } from "../tabs/sidebar/tab-rows.ts"
import { makeSiteControls } from "../tabs/site-controls.ts"
import { makePreferences } from "./preferences.ts"
import { makePublishing } from "./publishing.ts"
import { makeState } from "./state.ts"

/** Lets the browser put its state together and tell it. */
export const publishing = (browser: TestBrowser): void => {
  Object.assign(browser.desktop, {
    appearance: () => "Light",
    version: "1.0.0",
    defaultBrowserRoute: "Direct",
  })
  Object.assign(browser.window, { translucency: () => "Live" })
  Object.assign(browser.downloads, { list: () => [], privateIds: () => new Set() })
  Object.assign(browser, {
    updater: { state: () => ({ version: "1.0.0", status: { _tag: "Idle" }, manual: false }) },
  })
  for (const profile of browser.profiles) Object.assign(profile.session.extensions, { list: () => [] })
  Object.assign(browser, makePublishing(browser), makeState(browser), makeTabRows(browser), makeSiteControls(browser))
}

/** Lets the browser be commanded in earnest. */
export const commanding = (browser: TestBrowser): void => {
  publishing(browser)
  const windows = { focusedWindow: () => undefined }
  Object.assign(browser, { windows }, makePreferences(browser), makeProfiles(browser), makeCommands(browser))
}
