/*
 * Drives a page from makeView with hand-written engine events, then checks its history, the
 * commands it sends and the events it emits. `open` supplies a transport and an owner that only
 * record: commands pile up in `sent`, while `tell` feeds events straight to `receive` and so needs
 * no listener. Commands are held back until a test tells "Ready", which is why most tests begin
 * with it.
 */
import type { Page, PageEvent } from "@ferrune/engine"
import { ProfileId } from "@ferrune/protocol"
import { Effect, Exit, Fiber, Stream } from "effect"
import { expect, test, vi } from "vitest"
import type { Event, Transport } from "./transport.ts"
import { makeView } from "./view.ts"

const at = (path: string) => `https://example.com/${path}`

/**
 * A request never answers by default, so a script that waits for one can end only because the page
 * itself ended. A null profile makes an interface page.
 */
const open = (profile: string | null = "default", request: Transport["request"] = () => Effect.never) => {
  const sent: Array<unknown> = []
  const transport: Transport = {
    name: "Test",
    isolatedWorlds: true,
    listen: () => () => {},
    // The page's number is dropped, so expectations list just the fields of each command.
    send: ({ id: _, ...command }) => void sent.push(command),
    request,
    quit: () => {},
  }
  const deliver = vi.fn()
  const forget = vi.fn()
  const owner = { profile: profile === null ? null : ProfileId.make(profile), deliver, forget }
  const { view, receive } = makeView(transport, 1, owner)
  // The conditional type goes through the union member by member. A plain Omit over the whole
  // union would keep only the fields that all events share and lose `url` or `title`.
  const tell = (event: Event extends infer Each ? (Each extends Event ? Omit<Each, "id"> : never) : never) =>
    receive({ id: 1, ...event } as Event)
  // One whole load in the engine's order. No navigate call precedes it, so an address that the
  // page didn't aim at counts as newly visited.
  const arrive = (path: string) => {
    tell({ _tag: "Start" })
    tell({ _tag: "Commit", url: at(path) })
    tell({ _tag: "Title", title: path })
    tell({ _tag: "Finish" })
  }
  return { view, page: view.page, tell, arrive, sent, deliver, forget }
}

/**
 * Index 1 makes b the current entry, with a behind it and c ahead, so restoring this list loads b.
 */
const THREE = { entries: ["a", "b", "c"].map((title) => ({ url: at(title), title })), index: 1 }

type Step = (page: Page, stage: ReturnType<typeof open>) => void
const visit =
  (...paths: ReadonlyArray<string>): Step =>
  (_, { arrive }) =>
    paths.forEach(arrive)

// The expected text puts the current entry in brackets: "a [b] c" is three entries with index 1.
// Going back only aims at an entry, and the visit that follows commits the move. In the third row,
// going back twice from c leads to a, and the new address d then cuts off b and c, which leaves "a
// [d]".
test.each<[string, ReadonlyArray<Step>, string]>([
  ["adds what is visited", [visit("a", "b")], "a [b]"],
  ["goes back", [visit("a", "b", "c"), (page) => page.goBack(), visit("b")], "a [b] c"],
  [
    "drops what lies ahead of a new address",
    [visit("a", "b", "c"), (page) => page.goBack(), visit("b"), (page) => page.goBack(), visit("a", "d")],
    "a [d]",
  ],
  ["restores a saved list and keeps what lies ahead", [(page) => page.restore(THREE), visit("b")], "a [b] c"],
  ["reloads in place", [visit("a", "b"), (page) => page.reload(), visit("b")], "a [b]"],
  ["reloads before anything came", [(page) => page.reload(), visit("a")], "[a]"],
  [
    "forgets a target that failed",
    [visit("a", "b"), (page) => page.goBack(), (_, { tell }) => tell({ _tag: "Failed", message: "" }), visit("c")],
    "a b [c]",
  ],
  ["forgets all but the shown one", [visit("a", "b"), (page) => page.forgetHistory(), visit("c")], "b [c]"],
  ["has nothing to forget at first", [(page) => page.forgetHistory(), visit("a")], "[a]"],
  [
    "follows an address that changes within the document, but not during a load",
    [
      visit("a", "b"),
      (_, { tell }) => tell({ _tag: "InPage", url: at("b2") }),
      (_, { tell }) => tell({ _tag: "Start" }),
      (_, { tell }) => tell({ _tag: "InPage", url: at("b3") }),
    ],
    "a [b2]",
  ],
])("a page's history %s", (_, steps, expected) => {
  const stage = open()
  stage.tell({ _tag: "Ready" })
  for (const step of steps) step(stage.page, stage)
  const { entries, index } = stage.page.history()
  const names = entries.map(({ url }) => url.slice(at("").length))
  expect(names.map((name, place) => (place === index ? `[${name}]` : name)).join(" ")).toBe(expected)
  // The two answers must agree with the index: "[a]" allows neither direction, "a [b] c" allows
  // both.
  expect([stage.page.canGoBack(), stage.page.canGoForward()]).toEqual([index > 0, index < entries.length - 1])
})

test("what a page is told before it is made reaches it once, in order", async () => {
  const { view, page, tell, sent } = open()
  page.restore(THREE)
  view.setVisible(false)
  expect(sent).toEqual([])
  tell({ _tag: "Ready" })
  // A repeated "Ready" must not send the held commands again.
  tell({ _tag: "Ready" })
  // Goes out at once because the line is open by now, with offset 1 for the step from b to c.
  page.goForward()
  expect(sent).toEqual([
    { op: "navigate", url: at("b"), offset: 0 },
    { op: "visible", value: false },
    { op: "navigate", url: at("c"), offset: 1 },
  ])
  await Effect.runPromise(view.ready)
})

const heardBy = (page: Page) => Effect.runFork(Stream.runCollect(page.events))
const tagsOf = async (events: Fiber.Fiber<ReadonlyArray<PageEvent>>) =>
  (await Effect.runPromise(Fiber.join(events))).map(({ _tag }) => _tag)

test("a page tells of its loads, its crash and its end, and who comes later of its end alone", async () => {
  const { page, tell, arrive, forget, sent } = open()
  // Collecting ends by itself, since closing the page finishes the stream after "Destroyed".
  const events = heardBy(page)
  tell({ _tag: "Ready" })
  arrive("a")
  tell({ _tag: "Crash" })
  page.close()
  page.close()
  // Told after the end, so it must add nothing. The two StoppedLoading expected below come from
  // the load of a and from the crash.
  tell({ _tag: "Finish" })
  const load = ["StartedNavigation", "StartedLoading", "Navigated", "TitleChanged", "FrameNavigated", "DomReady"]
  const end = ["FinishedLoad", "StoppedLoading", "RendererGone", "StoppedLoading", "Destroyed"]
  expect(await tagsOf(events)).toEqual([...load, ...end])
  expect(await tagsOf(heardBy(page))).toEqual(["Destroyed"])
  expect([forget.mock.calls.length, sent, page.url()]).toEqual([1, [{ op: "dispose" }], at("a")])
  // A closed page still numbers a search, starting at 1, but has no frames to offer.
  expect([page.find("a", true, false), page.frames()]).toEqual([1, []])
})

test.each([
  ["couldn't be made", (stage: ReturnType<typeof open>) => stage.tell({ _tag: "Failed", message: "no memory" })],
  ["was closed before", ({ page }: ReturnType<typeof open>) => page.close()],
  [
    "is closed meanwhile",
    (stage: ReturnType<typeof open>) => {
      stage.tell({ _tag: "Ready" })
      // Closes on a later turn of the event loop, when the page is ready and the script already
      // waits for its answer.
      setImmediate(stage.page.close)
    },
  ],
])("a page that %s runs no scripts, and holds up no caller that waits for a load", async (_, end) => {
  const stage = open()
  const script = Effect.runPromiseExit(stage.page.run("1"))
  end(stage)
  expect(Exit.isFailure(await script)).toBe(true)
  await Effect.runPromise(stage.page.loadAndWait(at("a")))
})

test("only interface pages speak with the browser, on their two channels", () => {
  const [web, ui] = [open(), open(null)]
  for (const { tell } of [web, ui]) {
    tell({ _tag: "Ready" })
    // This channel isn't on the list for interface pages, so it must be dropped even for `ui`.
    tell({ _tag: "Message", channel: "vesk:sync", payload: 1 })
    tell({ _tag: "Message", channel: "vesk:ready", payload: 2 })
  }
  expect(web.deliver).not.toHaveBeenCalled()
  expect(ui.deliver.mock.calls).toEqual([
    ["vesk:ready", { page: ui.page, fromMainFrame: true, fromUiDocument: true, payload: 2 }],
  ])
})
