/*
 * Runs the assistant with its operations against the fixture's browser and checks what it replies.
 * Requests go in through ask, page scripts answer after a delay, and browser.pass lets time go by,
 * so a test can change something while an operation is under way. Reading messages() also empties
 * it, so each expectation covers just the replies since the last reading.
 */
import { type AgencyOp, type AgencyReply, type AgencyRequest, ProfileId } from "@ferrune/protocol"
import { Effect } from "effect"
import { expect, it, test } from "vitest"
import { inBrowser, pageOf, type TestBrowser } from "../../core/browser-fixture.ts"
import { publishing } from "../../core/state/state-fixture.ts"
import { makeAssistant, type Operations } from "./assistant.ts"
import { captureOperations } from "./capture-operations.ts"
import { makeConsoleOperation } from "./console-operation.ts"
import { done } from "./outcome.ts"
import { pageOperations } from "./page-operations.ts"
import { onShownPage } from "./shown-page.ts"
import { tabOperations } from "./tab-operations.ts"

const HERE = "https://here.example/"

const assistantIn = (browser: TestBrowser) => {
  const replies: Array<AgencyReply> = []
  // Held in an object so that a test can switch the workspace while a request is running.
  const around = { workspace: "" }
  const onPage = onShownPage(browser, () => around.workspace)
  const operations = {
    Console: makeConsoleOperation(browser, onPage).Console,
    ...pageOperations(browser, onPage),
    ...tabOperations(browser, onPage),
    ...captureOperations(browser, onPage, undefined),
  } as Operations
  const { answer } = makeAssistant({
    shownProfile: () => browser.profiles.shown,
    workspace: () => around.workspace,
    tearingDown: browser.window.tearingDown,
    editingCapture: () => browser.tabs.editingCapture,
    stopEditing: () => browser.tabs.editCapture(null),
    operations,
    reply: (reply) => void replies.push(reply),
    runFork: browser.runFork,
  })
  // Describes what is shown at the moment of the call, with the operation's name as the id. Fields
  // in the second argument come last and win, which is how tests make a request stale or wrong.
  const ask = (op: AgencyOp, request: Partial<AgencyRequest> = {}) => {
    const tab = browser.profiles.shown.activeTabId ?? ""
    answer({ id: op, profile: browser.profiles.shown.id, scope: "", tab, op, ...request })
  }
  return { ask, answer, around, messages: () => replies.splice(0).map(({ message }) => message) }
}

/** An open tab whose scripts answer after a second. */
const openPage = (browser: TestBrowser, url = HERE) => {
  const tab = browser.tabs.open(browser.profiles.shown, url, true, "Today")
  const page = pageOf(tab)
  // The second's delay leaves time to change the browser between the start of a reading and its
  // result.
  page.runIsolated = () => Effect.delay(Effect.succeed("Texte"), "1 second")
  return { tab, page }
}

it(
  "answers for the page, workspace and profile alone that it was asked about",
  inBrowser(function* (browser) {
    const { ask, around, messages } = assistantIn(browser)
    const { tab, page } = openPage(browser)
    // Makes its change halfway: the script needs 1000 ms, the change comes after 500, and the last
    // 500 let the result arrive in the changed browser.
    const whileReading = function* (change: () => void) {
      // An earlier change may have left another tab in front, and the request must start from this
      // one.
      browser.tabs.select(tab.id)
      ask("Extract")
      yield* browser.pass(500)
      change()
      yield* browser.pass(500)
    }
    yield* browser.pass()
    yield* whileReading(() => {})
    expect(messages()).toEqual(["Vérifiez cet extrait avant envoi."])
    // Another tab or another address is still the same profile and workspace, so the user is told
    // that the tab changed.
    yield* whileReading(() => openPage(browser))
    expect(messages()).toEqual(["Onglet modifié. Réessayez."])
    yield* whileReading(() => page.arrive(`${HERE}next`))
    expect(messages()).toEqual(["Onglet modifié. Réessayez."])
    // With another workspace or profile the assistant's own check after the operation fails, so
    // there is no reply at all. The empty list at the end of the test covers both cases.
    yield* whileReading(() => {
      around.workspace = "another"
    })
    around.workspace = ""
    const profile = browser.profiles.shown
    yield* whileReading(() => {
      browser.profiles.shown = browser.addProfile("other")
    })
    browser.profiles.shown = profile
    // These two are stale from the outset and are dropped before their operation starts.
    ask("Extract", { scope: "another" })
    ask("Extract", { profile: ProfileId.make("other") })
    yield* browser.pass(1000)
    expect(messages()).toEqual([])
  }),
)

it(
  "reads no page that hangs, isn't the shown one, or is none of the web",
  inBrowser(function* (browser) {
    const { ask, messages } = assistantIn(browser)
    const { page } = openPage(browser)
    // A script that never answers can't end the reading, so the refusal has to come from a time
    // limit that runs out within these eight seconds.
    page.runIsolated = () => Effect.never
    yield* browser.pass()
    ask("Reader")
    yield* browser.pass(8000)
    expect(messages()).toEqual(["Impossible de lire cet onglet."])
    // A tab that isn't the shown one and a page that isn't of the web get the same refusal, hence
    // the two equal messages below.
    ask("Reader", { tab: "another" })
    openPage(browser, "about:blank")
    yield* browser.pass()
    ask("Reader")
    yield* browser.pass()
    expect(messages()).toEqual(Array(2).fill("Ouvrez une page web dans un onglet actif."))
  }),
)

it(
  "compares with another page of the profile that is still where it was",
  inBrowser(function* (browser) {
    const { ask, messages } = assistantIn(browser)
    const other = openPage(browser, "https://other.example/")
    const { tab } = openPage(browser)
    yield* browser.pass()
    // The first request names the shown tab itself, whose address does match. The second names the
    // right tab with an address that it isn't at. Both must be refused.
    ask("Compare", { text: tab.id, otherUrl: HERE })
    ask("Compare", { text: other.tab.id, otherUrl: HERE })
    yield* browser.pass()
    expect(messages()).toEqual(Array(2).fill("Onglet indisponible ou modifié."))
    const asked = { text: other.tab.id, otherUrl: "https://other.example/" }
    ask("Compare", asked)
    yield* browser.pass(1000)
    ask("Compare", asked)
    yield* browser.pass(500)
    // The other page moves on 500 ms into its reading, so the second comparison is refused
    // although its address was right when asked.
    other.page.arrive(HERE)
    yield* browser.pass(500)
    expect(messages()).toEqual(["Relisez les extraits avant envoi.", "Extrait indisponible ou onglet modifié."])
  }),
)

it(
  "tells what tabs hold once their processes are found, and puts to sleep hidden pages that aren't in use",
  inBrowser(function* (browser) {
    const { ask, messages } = assistantIn(browser)
    const [idle, playing, loading] = [1, 2, 3].map(() => openPage(browser))
    // A fourth tab comes to the front, so the three before it are hidden and could be put to
    // sleep.
    openPage(browser)
    yield* browser.pass()
    // Sound and an unfinished load are the two kinds of use that must keep a hidden page awake.
    playing!.page.audible = true
    loading!.page.slow = true
    loading!.page.load(HERE)
    ask("Monitor")
    yield* browser.pass(100)
    expect(messages()).toEqual([])
    // Monitor was still waiting for processes. Now its reply comes along with the one for Sleep,
    // and sorting them keeps the test from depending on which is first.
    for (const tab of browser.tabs.all.values()) pageOf(tab).process = 7
    ask("Sleep")
    yield* browser.pass(100)
    expect(messages().toSorted()).toEqual(["Économie · Balanced", "Économie · Balanced · 1 mis en veille"])
    // A tab without a view is asleep, which only the idle one may be.
    expect([idle, playing, loading].map((one) => one?.tab.view === null)).toEqual([true, false, false])
  }),
)

it(
  "groups tabs, shows one of them, narrows it, and opens pages side by side",
  inBrowser(function* (browser) {
    const { ask, messages } = assistantIn(browser)
    const [one, two] = [1, 2].map(() => openPage(browser).tab)
    openPage(browser)
    const does = function* (op: AgencyOp, text: string) {
      ask(op, { text, subject: "Bakery" })
      yield* browser.pass(100)
    }
    yield* does("GroupClient", `${one!.id}|${two!.id}`)
    // The request names the first tab before the second, but the group lists them the other way
    // round.
    expect(browser.tabs.groupsShown()).toMatchObject([{ name: "Bakery", tabs: [two!.id, one!.id] }])
    yield* does("Focus", one!.id)
    expect(browser.tabs.active()).toBe(one)
    yield* does("Resize", "mobile")
    expect(browser.tabs.previewWidths.get(one!)).toBe(390)
    yield* does("Resize", "full")
    // Full width is the absence of an entry, not a stored number.
    expect(browser.tabs.previewWidths.has(one!)).toBe(false)
    const pair = ["https://one.example/", "https://two.example/"]
    yield* does("Layout", JSON.stringify(pair))
    expect(browser.tabs.shown().map(({ url }) => url)).toEqual(pair)
    // One reply for each call of does, so none of the five operations was dropped.
    expect(messages()).toHaveLength(5)
  }),
)

test("a request that can't be read is ignored", () => {
  const replies: Array<unknown> = []
  const { answer } = makeAssistant({
    shownProfile: () => ({ id: ProfileId.make("a"), private: false }),
    workspace: () => "",
    tearingDown: () => false,
    editingCapture: () => null,
    // Only Focus exists here, so a payload that wrongly got through with another operation would
    // find no proper one.
    stopEditing: () => {},
    operations: { Focus: () => Effect.succeed(done()) } as unknown as Operations,
    reply: (reply) => void replies.push(reply),
    runFork: Effect.runFork,
  })
  const request = { id: "1", profile: "a", tab: "", scope: "", op: "Focus" }
  // Null, an unknown operation and a numeric id all fail to decode. "constructor" matters because
  // plain objects inherit a property of that name, so a lookup without decoding would find
  // something. Only the last payload is answered.
  for (const payload of [null, { ...request, op: "constructor" }, { ...request, id: 1 }, request]) answer(payload)
  expect(replies).toHaveLength(1)
})

it(
  "stops recording a page's console when another profile is shown",
  inBrowser(function* (browser) {
    const other = browser.addProfile("other")
    publishing(browser)
    const { ask } = assistantIn(browser)
    const { page } = openPage(browser)
    const asked: Array<string> = []
    // push returns the new length, so this notes the mode and still gives back a text, as a
    // console would.
    Object.assign(page, { agencyConsole: (mode: string) => String(asked.push(mode)) })
    yield* browser.pass()
    ask("Console", { text: "start" })
    yield* browser.pass(100)
    expect(asked).toEqual(["start"])
    browser.profiles.shown = other
    // Showing another profile is noticed when the window publishes: the console operation's
    // listener then finds that the recorded tab is no longer the active one.
    browser.window.publish()
    yield* browser.pass(100)
    expect(asked).toEqual(["start", "stop"])
  }),
)
