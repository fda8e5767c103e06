/*
 * Fits a test browser with the real publishing, preferences, commands and channel listeners, over
 * fixed answers for the desktop, host window, downloads and extensions. Each helper changes the
 * given browser in place, so it has to run before the test uses what it adds.
 */
import type { UiMessage } from "@ferrune/engine"
import { Effect, Queue, Stream } from "effect"
import type { TestBrowser } from "../browser-fixture.ts"
import { makeCommands } from "../commands.ts"
import { listenToDocuments } from "./channels.ts"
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
  // Puts `publish`, `sendState` and `resetDocument` on the window. `resetDocument` looks up
  // `publish` there when it is called.
  Object.assign(browser.window, makePublishing(browser))
}

/** Lets the browser be commanded in earnest. */
export const commanding = (browser: TestBrowser): void => {
  // Includes `publishing`, so a test calls just one of the two.
  publishing(browser)
  Object.assign(browser.windows, { focusedWindow: () => undefined })
  Object.assign(browser.window, makePreferences(browser))
  Object.assign(browser.commands, makeCommands(browser))
}

/** Gives what speaks on a channel as a document does. */
export const listen = (browser: TestBrowser) => {
  // An entry appears once a channel's stream runs, not when `messages` is called. Until then a
  // message for that channel is dropped.
  const tell = new Map<string, (message: UiMessage) => void>()
  const messages = (channel: string) =>
    Stream.callback<UiMessage>((queue) =>
      Effect.sync(() => void tell.set(channel, (message) => Queue.offerUnsafe(queue, message))),
    )
  Object.assign(browser.uiHost, { messages })
  listenToDocuments(browser)
  return (channel: string, message: Partial<UiMessage>) =>
    Effect.gen(function* () {
      yield* browser.pass()
      // The defaults describe the main frame of the window's own interface page; a test overrides
      // single fields, such as `fromMainFrame: false`.
      const usual = { page: browser.window.ui.page, fromMainFrame: true, fromUiDocument: true, payload: null }
      tell.get(channel)?.({ ...usual, ...message })
      yield* browser.pass()
    })
}
