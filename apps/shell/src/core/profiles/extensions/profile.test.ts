import type { ProfileForExtensions } from "@ferrune/engine"
import type { TabId } from "@ferrune/protocol"
import { expect, it, vi } from "vitest"
import { inBrowser, pageOf, type TestBrowser } from "../../browser-fixture.ts"
import { savedTabs } from "../../storage/saved-tabs.ts"
import { slowView } from "../../tabs/fake-page.ts"
import { sidebarText } from "../sidebar-text.ts"
import { profileForExtensions } from "./profile.ts"

it(
  "shows and gives extensions only what belongs to their own profile",
  inBrowser(function* (browser) {
    const hidden = browser.addProfile("hidden")
    const [own, other] = [
      browser.add("Today", "https://own.test/"),
      browser.add("Today", "https://other.test/", hidden),
    ]
    browser.tabs.createGroup("Secret", "Red", [other.id])
    const { tabs, groups } = profileForExtensions(browser, () => browser.profiles.shown)

    expect(tabs.order().map(({ id }) => id)).toEqual([own.id])
    expect([tabs.find(own.id)?.url, tabs.find(other.id)]).toEqual(["https://own.test/", undefined])
    expect(groups.list()).toEqual([])

    tabs.close(other.id)
    tabs.pin(other.id, true)
    groups.add([own.id, other.id])
    expect(browser.idsIn("Today", hidden)).toEqual([other.id])
    expect(groups.list().map((group) => group.tabs)).toEqual([[own.id]])
    yield* browser.pass()
  }),
)

it(
  "moves a tab to its place among all, but never out of its zone, and a group as a whole",
  inBrowser(function* (browser) {
    const pin = browser.add("Pinned").id
    const [a = "", b = "", c = "", d = ""] = Array.from({ length: 4 }, (): string => browser.add("Today").id)
    const { tabs, groups } = profileForExtensions(browser, () => browser.profiles.shown)
    const order = () => tabs.order().map(({ id }) => id)

    tabs.move(d, 2)
    expect(order()).toEqual([pin, a, d, b, c])
    tabs.move(d, 0)
    expect(order()).toEqual([pin, d, a, b, c])
    groups.move(groups.add([d, a]), 3)
    expect(order()).toEqual([pin, b, c, d, a])
    yield* browser.pass()
  }),
)

/** Letters are the tabs, and numbers their groups. */
it.each<[string, (api: ProfileForExtensions, ids: ReadonlyArray<string>) => void, string]>([
  [
    "a new group stands where its first tab stood",
    ({ groups }, [, b = "", , d = ""]) => groups.add([d, b]),
    "a b1 d1 c e",
  ],
  [
    "a new group follows what its first tab leaves behind",
    ({ groups }, [a = "", b = "", c = "", , e = ""]) => {
      groups.add([a, b, c])
      groups.add([b, e])
    },
    "a1 c1 b2 e2 d",
  ],
  [
    "a tab that is moved out of its group leaves it, and one that is moved into its midst joins",
    ({ groups, tabs }, [a = "", b = "", c = "", d = ""]) => {
      groups.add([b, c, d])
      tabs.move(c, 5)
      tabs.move(a, 2)
    },
    "b1 a1 d1 e c",
  ],
  [
    "a tab stays in its group at either end of it, and alone in one wherever it goes",
    ({ groups, tabs }, [a = "", b = "", c = "", d = "", e = ""]) => {
      groups.add([b, c, d])
      groups.add([e])
      tabs.move(b, 4)
      tabs.move(e, 1)
      tabs.move(a, 3)
    },
    "e1 c2 a2 d2 b2",
  ],
])("%s", (_, act, expected) =>
  inBrowser(function* (browser) {
    browser.add("Pinned")
    const ids = Array.from({ length: 5 }, (): string => browser.add("Today").id)
    const api = profileForExtensions(browser, () => browser.profiles.shown)
    act(api, ids)
    const order = browser.idsIn("Today").map((id) => [id, api.tabs.find(id)?.group] as const)
    const groups = [...new Set(order.flatMap(([, group]) => group ?? []))]
    const told = order.map(([id, group]) => "abcde"[ids.indexOf(id)] + (group ? String(groups.indexOf(group) + 1) : ""))
    expect(told.join(" ")).toBe(expected)
    yield* browser.pass()
  })(),
)

it(
  "lets a split stay whole that is moved into the midst of a group",
  inBrowser(function* (browser) {
    const [a = "", b = "", c = "", d = ""] = Array.from({ length: 4 }, (): string => browser.add("Today").id)
    const { tabs, groups } = profileForExtensions(browser, () => browser.profiles.shown)
    browser.tabs.select(c as TabId)
    browser.tabs.splitWith(d as TabId, "Right")
    groups.add([a, b])
    tabs.move(c, 1)
    expect(browser.profiles.shown.splits.map((split) => split.tabs)).toEqual([[c, d]])
    expect(groups.list().map((group) => group.tabs)).toEqual([[a, b]])
    yield* browser.pass()
  }),
)

it(
  "copies a tab that still loads with its address",
  inBrowser(function* (browser) {
    vi.spyOn(browser.engine, "createPageView").mockImplementationOnce(slowView)
    const { id } = browser.tabs.open(browser.profiles.shown, OTHER, true, "Today")
    yield* browser.pass()
    profileForExtensions(browser, () => browser.profiles.shown).tabs.duplicate(id)
    yield* browser.pass()
    expect(pageOf(browser.tabs.active()).url()).toBe(OTHER)
  }),
)

const BANK = "https://bank.test/"
const OTHER = "https://other.test/"

it.each<[string, (browser: TestBrowser, id: TabId) => void]>([
  ["sleeps", (browser, id) => browser.tabs.sleep(browser.tabs.get(id)!)],
  ["closes itself", (browser, id) => pageOf(browser.tabs.get(id)!).close()],
  [
    "is closed with its extension",
    (browser, id) => profileForExtensions(browser, () => browser.profiles.shown).tabs.close(id),
  ],
])("a pin that an extension led elsewhere is back at its place once its page %s", (_, end) =>
  inBrowser(function* (browser) {
    const owner = browser.profiles.shown
    const pin = browser.tabs.open(owner, BANK, true, "Pinned")
    yield* browser.pass()
    profileForExtensions(browser, () => owner).tabs.load(pin.id, OTHER)
    yield* browser.pass()
    const saved = () => savedTabs.read(sidebarText(owner, browser.tabs))
    const place = { url: BANK, title: `Title of ${BANK}` }
    expect([pageOf(pin).url(), saved()]).toMatchObject([OTHER, [place]])
    end(browser, pin.id)
    yield* browser.pass()
    expect([browser.idsIn("Pinned"), pin.view, saved()]).toMatchObject([[pin.id], null, [place]])
    expect(pin).toMatchObject({ ...place, history: { entries: [place] } })
  })(),
)

it(
  "a pin that an extension led elsewhere keeps what the user goes on to from there, and nothing that the extension loads next",
  inBrowser(function* (browser) {
    const owner = browser.profiles.shown
    const pin = browser.tabs.open(owner, BANK, true, "Pinned")
    yield* browser.pass()
    const { tabs } = profileForExtensions(browser, () => owner)
    const saved = () => savedTabs.read(sidebarText(owner, browser.tabs))
    tabs.load(pin.id, OTHER)
    yield* browser.pass()
    pageOf(pin).touched = true
    for (const act of [() => tabs.load(pin.id, `${OTHER}again`), () => tabs.reload(pin.id)]) {
      act()
      yield* browser.pass()
      expect(saved()).toMatchObject([{ url: BANK }])
    }
    const chosen = `${OTHER}chosen`
    pageOf(pin).arrive(chosen)
    yield* browser.pass()
    const entries = [BANK, OTHER, `${OTHER}again`, chosen].map((url) => expect.objectContaining({ url }))
    expect(saved()).toMatchObject([{ url: chosen, history: { entries, index: 3 } }])
  }),
)
