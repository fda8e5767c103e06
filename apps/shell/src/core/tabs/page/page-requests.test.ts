/*
 * Drives the page side of tabs through a fake browser: the tests call a fake page's handlers
 * directly, or emit its events, and then look at the tabs, the peek and the overlays. Handlers
 * answer at once, while the effects of events are read after browser.pass() has run. The tests
 * cover where a link opens, what an agent's page may open, what becomes of popups when their
 * opener moves on, and which keys the browser takes from a page.
 */
import type { Disposition } from "@ferrune/engine"
import type { TabZone } from "@ferrune/protocol"
import { expect, it } from "vitest"
import { inBrowser, pageOf } from "../../browser-fixture.ts"
import { FakePage } from "../fake-page.ts"

const HERE = "https://here.test/"
const ELSEWHERE = "https://elsewhere.test/"

it.each<[TabZone, Disposition, string, string]>([
  ["Pinned", "ForegroundTab", ELSEWHERE, "peek"],
  ["Pinned", "ForegroundTab", `${HERE}page`, "shown tab"],
  ["Pinned", "BackgroundTab", ELSEWHERE, "background tab"],
  ["Today", "ForegroundTab", ELSEWHERE, "shown tab"],
  ["Today", "NewWindow", ELSEWHERE, "window"],
  ["Today", "ForegroundTab", "file:///etc/passwd", "nothing"],
  ["Today", "NewWindow", "javascript:alert(1)", "nothing"],
])("a link in a %s tab to a %s with %s opens a %s", (zone, disposition, url, expected) =>
  inBrowser(function* (browser) {
    const tab = browser.tabs.open(browser.profiles.shown, HERE, true, zone)
    yield* browser.pass()
    const verdict = pageOf(tab).handlers.openWindow?.(url, disposition)
    const opened = [...browser.tabs.all.values()].find((other) => other !== tab)
    // The peek comes first because a previewed link is also answered with "Deny" and adds no tab,
    // so by the verdict alone it would count as "nothing".
    const answer = () => {
      if (browser.window.peek?.url === url) return "peek"
      if (opened) return browser.tabs.active() === opened ? "shown tab" : "background tab"
      return verdict === "Allow" ? "window" : "nothing"
    }
    expect(answer()).toBe(expected)
  })(),
)

it(
  "previews no link in a tab that an agent drives, nor in one that a driven tab led to",
  inBrowser(function* (browser) {
    const [driven, opened, own] = [1, 2, 3].map(() => browser.tabs.open(browser.profiles.shown, HERE, true, "Pinned"))
    // The opener is set by hand, so that the second tab counts as led by the agent although only
    // the first is in the driving list.
    opened!.opener = driven!.id
    browser.tabs.setAgent({ clients: 1, driving: [driven!.id] })
    yield* browser.pass()
    const previews = (tab = own!) => {
      // Only the shown tab previews links, so without this selection the first two answers would
      // be false for the wrong reason. The user's own tab goes last, so its peek can't spill into
      // the other answers.
      browser.tabs.select(tab.id)
      pageOf(tab).handlers.openWindow?.(ELSEWHERE, "ForegroundTab")
      return browser.window.peek !== null
    }
    expect([driven, opened, own].map((tab) => previews(tab))).toEqual([false, false, true])
  }),
)

it(
  "gives an agent's page a tab for each window, behind what the user sees, and the user's own press a window",
  inBrowser(function* (browser) {
    const [driven, shown] = [1, 2].map(() => browser.tabs.open(browser.profiles.shown, HERE, true, "Today"))
    browser.tabs.setAgent({ clients: 1, driving: [driven!.id] })
    pageOf(driven).led = true
    yield* browser.pass()
    const ask = (disposition: Disposition) => pageOf(driven).handlers.openWindow?.(ELSEWHERE, disposition)
    expect([ask("ForegroundTab"), ask("NewWindow")]).toEqual(["Deny", "Deny"])
    // Two tabs at the start and one for each of the two requests make 4, and the tab opened last
    // at the start is still the active one.
    expect([browser.tabs.all.size, browser.tabs.active()]).toEqual([4, shown])
    browser.tabs.select(driven!.id)
    ask("ForegroundTab")
    // A Map keeps insertion order, so the last value is the newest tab. It comes to the front now
    // because the driven tab is itself the shown one.
    expect(browser.tabs.active()).toBe([...browser.tabs.all.values()].at(-1))
    pageOf(driven).led = false
    expect(ask("NewWindow")).toBe("Allow")
  }),
)

it(
  "makes a popup a tab as soon as its opener shows another site, which it could pass for a part of",
  inBrowser(function* (browser) {
    const tab = browser.tabs.open(browser.profiles.shown, HERE, true, "Today")
    yield* browser.pass()
    const popup = new FakePage()
    popup.load(`${HERE}card`)
    pageOf(tab).emit({ _tag: "OpenedWindow", popup })
    yield* browser.pass()
    // Takes the opener to an address, then tells whether the popup's page is gone and which
    // addresses the tabs have.
    const visit = function* (url: string) {
      pageOf(tab).emit({ _tag: "Navigated", url })
      yield* browser.pass()
      return [popup.isDestroyed(), [...browser.tabs.all.values()].map(({ url }) => url)]
    }
    expect(yield* visit(`${HERE}next`)).toEqual([false, [`${HERE}next`]])
    // The popup's own page is destroyed and its address lives on in a second tab, while the opener
    // stays active. The earlier step within the same site left the popup alone.
    expect(yield* visit(ELSEWHERE)).toEqual([true, [ELSEWHERE, `${HERE}card`]])
    expect(browser.tabs.active()).toBe(tab)
  }),
)

it(
  "leaves a popup that objects where it is, unless the user agrees, and one that can't load anew for good",
  inBrowser(function* (browser) {
    const tab = browser.tabs.open(browser.profiles.shown, HERE, true, "Today")
    yield* browser.pass()
    const [objecting, written] = [new FakePage(), new FakePage()]
    objecting.load(`${HERE}form`)
    written.load("about:blank")
    Object.assign(objecting, { objectsToClosing: async () => true })
    for (const popup of [objecting, written]) pageOf(tab).emit({ _tag: "OpenedWindow", popup })
    yield* browser.pass()
    // Each call moves the opener to the other site and answers the question that the objecting
    // popup raises: 1 keeps the popup, 0 lets it go.
    const leave = function* (answer: number) {
      pageOf(tab).emit({ _tag: "Navigated", url: ELSEWHERE })
      yield* browser.pass()
      browser.answer(answer)
      yield* browser.pass()
      return [objecting.isDestroyed(), written.isDestroyed(), browser.tabs.all.size]
    }
    expect(yield* leave(1)).toEqual([false, false, 1])
    // Agreeing turns just the objecting popup into a tab, which makes 2. The about:blank one stays
    // open under either answer.
    expect(yield* leave(0)).toEqual([true, false, 2])
  }),
)

it(
  "keeps a driven page rendering, and opens one that sleeps",
  inBrowser(function* (browser) {
    const tab = browser.add("Today")
    // The second id belongs to no tab, and setAgent drops it from the driving list.
    browser.tabs.setAgent({ clients: 1, driving: [tab.id, "404" as typeof tab.id] })
    expect(browser.tabs.agent.driving).toEqual([tab.id])
    expect(pageOf(tab).throttled).toBe(false)
    browser.tabs.setAgent({ clients: 0, driving: [] })
    expect(pageOf(tab).throttled).toBe(true)
    yield* browser.pass()
  }),
)

it(
  "takes Escape for the shown tab's permission prompt, and leaves Control+K to the page",
  inBrowser(function* (browser) {
    const [tab, other] = [1, 2].map(() => browser.tabs.open(browser.profiles.shown, HERE, true, "Today"))
    // Asks the shown tab first, since the tab opened last is the active one. Each result therefore
    // reads as shown, then hidden.
    const press = (key: string) => [other, tab].map((one) => pageOf(one).handlers.keyDown?.(key))
    yield* browser.pass()
    expect(press("FerruneCommand")).toEqual([false, false])
    for (const { id } of [tab!, other!]) {
      browser.services.permissions.prompts.add(
        { tab: id, origin: HERE, embedder: null, permissions: ["Camera"], link: null },
        () => {},
      )
    }
    // Waiting prompts are not enough: Escape stays with the page until the PermissionPrompt
    // overlay is up.
    expect(press("Escape")).toEqual([false, false])
    browser.overlays.replace({ _tag: "PermissionPrompt" })
    expect(press("Escape")).toEqual([true, false])
    expect(browser.permissions.prompts.first(other!.id)).toBeUndefined()
  }),
)
