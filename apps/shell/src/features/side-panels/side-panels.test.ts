/*
 * Drives the side panels of one profile from start to end with faked extension streams. Requests
 * go into a queue, the browser gets time to handle them, and the test then compares the published
 * extension with the address of the page on view. The last part asks the page's navigation handler
 * directly and then removes the extension.
 */
import type { SidePanelRequest } from "@ferrune/engine"
import { Queue, Stream } from "effect"
import { expect, it } from "vitest"
import { inBrowser } from "../../core/browser-fixture.ts"
import { joinFeatures } from "../../core/feature.ts"
import { commanding } from "../../core/state/state-fixture.ts"
import type { FakePage } from "../../core/tabs/fake-page.ts"

const page = (extension: string, path = "panel") => `chrome-extension://${extension}/${path}`

it(
  "shows one extension's page beside the tabs for as long as the extension wants and is there, and lets it lead only tabs to sites",
  inBrowser(function* (browser) {
    commanding(browser)
    const owner = browser.profiles.shown
    const { sidePanels } = browser.services
    browser.asked.features = joinFeatures([sidePanels])
    const installed = new Set(["a", "b"])
    const [requests, changes] = [yield* Queue.unbounded<SidePanelRequest>(), yield* Queue.unbounded<void>()]
    // These must be replaced before startProfile, which reads both streams from the session when
    // it runs.
    Object.assign(owner.session.extensions, {
      has: (id: string) => installed.has(id),
      sidePanels: Stream.fromQueue(requests),
      changes: Stream.fromQueue(changes),
    })
    yield* sidePanels.startProfile(owner)
    const shown = () => [browser.window.state().sidePanel?.extension, sidePanels.view()?.page.url()]
    const after = function* (_tag: SidePanelRequest["_tag"], extension: string, path?: string) {
      Queue.offerUnsafe(requests, { _tag, extension, url: page(extension, path) })
      yield* browser.pass()
      return shown()
    }
    const nothing = [undefined, undefined]
    expect(yield* after("Toggle", "a")).toEqual(["a", page("a")])
    expect(yield* after("Navigate", "a", "next")).toEqual(["a", page("a", "next")])
    // Only the extension whose panel is open can navigate or close it, so b's requests leave a's
    // page alone.
    expect(yield* after("Navigate", "b")).toEqual(["a", page("a", "next")])
    expect(yield* after("Close", "b")).toEqual(["a", page("a", "next")])
    // A toggle from another extension replaces the panel; the same toggle again finds its own
    // panel and closes it.
    expect(yield* after("Toggle", "b")).toEqual(["b", page("b")])
    expect(yield* after("Toggle", "b")).toEqual(nothing)
    expect(yield* after("Open", "a")).toEqual(["a", page("a")])
    expect(yield* after("Close", "a")).toEqual(nothing)

    yield* after("Open", "a")
    const { handlers } = sidePanels.view()!.page as FakePage
    expect([page("a", "next"), page("b"), "https://site.test/"].map((url) => handlers.navigate?.(url))).toEqual([
      "Allow",
      "Deny",
      "Deny",
    ])
    // Of the two denied addresses only the one on the web became a tab.
    expect([...browser.tabs.all.values()].map(({ url }) => url)).toEqual(["https://site.test/"])
    installed.delete("a")
    Queue.offerUnsafe(changes, undefined)
    yield* browser.pass()
    expect(shown()).toEqual(nothing)
  }),
)
