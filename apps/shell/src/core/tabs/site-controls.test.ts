import { ExtensionInstallFailed } from "@ferrune/engine"
import { Effect } from "effect"
import { expect, it } from "vitest"
import { inBrowser, pageOf, type TestBrowser } from "../browser-fixture.ts"

/**
 * Opens the tab as the active one, which operations fall back to when they are given no page.
 */
const open = (browser: TestBrowser) => {
  const tab = browser.tabs.open(browser.profiles.shown, "https://a.test/", true, "Today")
  return Effect.as(browser.pass(), tab)
}

it(
  "zooms in steps within its limits and shows the new zoom",
  inBrowser(function* (browser) {
    const page = pageOf(yield* open(browser))
    const zoom = (from: number, direction: "In" | "Out" | "Reset") => {
      page.setZoom(from)
      browser.tabs.zoomShown(direction)
      return [page.zoom(), browser.overlays.toast?.zoom]
    }
    // From 1.25 a step leads to 1.35, and the toast says 135. At 3 and at 0.3 a further step
    // changes nothing, as those are the limits.
    expect([zoom(1.25, "In"), zoom(3, "In"), zoom(0.3, "Out"), zoom(2, "Reset")]).toEqual([
      [1.35, 135],
      [3, 300],
      [0.3, 30],
      [1, 100],
    ])
  }),
)

it(
  "mutes a page and lets it be heard again, from its tab or as the shown site",
  inBrowser(function* (browser) {
    const tab = yield* open(browser)
    const mutings = [() => browser.tabs.toggleMuted(tab.id), browser.tabs.toggleSiteMuted]
    const after = (toggle: () => void) => {
      toggle()
      return pageOf(tab).muted
    }
    // The toggles run as tab, site, site, tab on the same page, so each must see what the other
    // one did.
    expect([...mutings, ...mutings.toReversed()].map(after)).toEqual([true, false, true, false])
  }),
)

it(
  "answers a waiting prompt when the site controls decide it, and forgets a decision set back to asking",
  inBrowser(function* (browser) {
    const tab = yield* open(browser)
    const answers: Array<boolean> = []
    const request = { tab: tab.id, origin: "https://a.test", embedder: null, permissions: ["Camera"] as const }
    browser.services.permissions.prompts.add({ ...request, link: null }, (granted) => answers.push(granted))
    // Ask decides nothing, so the prompt goes on waiting; Block answers it with false and is
    // stored.
    browser.tabs.setSitePermission("Camera", "Ask")
    expect(answers).toEqual([])
    browser.tabs.setSitePermission("Camera", "Block")
    expect([answers, browser.profiles.shown.decisions.length]).toEqual([[false], 1])
    browser.tabs.setSitePermission("Camera", "Ask")
    expect(browser.profiles.shown.decisions).toEqual([])
    browser.profiles.shown = browser.addProfile("other")
    // The page belongs to the first profile while another is shown: the decision goes to the
    // page's owner, hence 1 and 0.
    browser.tabs.setSitePermission("Camera", "Allow", pageOf(tab))
    expect(browser.profiles.all.map(({ decisions }) => decisions.length)).toEqual([1, 0])
  }),
)

it(
  "installs one extension at a time and says why one failed",
  inBrowser(function* (browser) {
    yield* open(browser)
    const asked: Array<string> = []
    // Rejected by hand further down, so that the first install is still under way while the others
    // are asked for.
    const fail = Promise.withResolvers<never>()
    Object.assign(browser.profiles.shown.session.extensions, {
      has: (id: string) => id === "there",
      install: (id: string) => {
        asked.push(id)
        return Effect.tryPromise({
          try: () => fail.promise,
          catch: (cause) => new ExtensionInstallFailed({ id, cause }),
        })
      },
    })
    // "there" is installed already and "b" comes while "a" is installing, so only "a" gets
    // through.
    for (const id of ["there", "a", "b"]) browser.profiles.installExtension(id)
    expect([asked, browser.profiles.shown.extensionInstall]).toEqual([["a"], { _tag: "Installing", id: "a" }])
    fail.reject(new Error("The store is closed"))
    yield* browser.pass()
    expect(browser.profiles.shown.extensionInstall).toEqual({ _tag: "Failed", id: "a", message: "The store is closed" })
  }),
)
