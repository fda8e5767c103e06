/*
 * Tests when the user is asked, how long an answer holds and what ends a question that has none. A
 * helper plays the user: it records each box and answers from a queue of button numbers, where 0
 * denies, 1 allows once and 2 allows until Stop. Tests about timeouts and rests run on a test
 * clock that moves only when adjusted, raced against the questions under test. The count of
 * recorded boxes shows whether an earlier answer was used again.
 */
import type { HostWindow, MessageBox } from "@ferrune/engine"
import { Effect } from "effect"
import { TestClock } from "effect/testing"
import { expect, test, vi } from "vitest"
import { Answers, makeApprovals, type Question } from "./approvals.ts"

/** What a password manager shows within web pages. */
const MENU = "https://extension.invalid/menu.html"

/** Answers each question with the next button; without one, never. */
const asking = (buttons: Array<number>) => {
  const boxes: Array<MessageBox> = []
  const shown: Array<string> = []
  // The window needs just this method here, since whenKeysRest is called only where a window has
  // it.
  const window = { bringBack: async () => void shown.push("shown") } as unknown as HostWindow
  const approvals = makeApprovals({
    window,
    readSites: Effect.succeed({}),
    // The id has to be one that isPasswordManager recognises, or no question would come up for the
    // menu.
    extensionAt: (url) => (url === MENU ? "aeblfdkhhhdcdjpifhhbdiojplfjncoa" : undefined),
    ask: (_, box) =>
      Effect.suspend(() => {
        boxes.push(box)
        // Only the first box reports itself as shown. Later ones stay unseen until a test calls
        // their onShown, so their minute doesn't start by itself.
        if (boxes.length === 1) box.onShown?.()
        const button = buttons.shift()
        return button === undefined ? Effect.never : Effect.promise(async () => button)
      }),
  })
  return { ...approvals, boxes, shown }
}

const outcome = (effect: Effect.Effect<void, { readonly message: string }>) =>
  Effect.match(effect, { onSuccess: () => "allowed", onFailure: ({ message }) => message })
const upload: Question = { kind: "upload", message: "Upload?", detail: "a", onceOnly: true }
const install: Question = { kind: "extensions", message: "Install?", detail: "b" }

test("what is allowed until Stop is not asked again, unless it always is", async () => {
  // The 2 grants "extensions", which covers the next two plain requests. The first 1 answers the
  // onceOnly one, asked despite the grant. The uploads take 1 and 2 and are both asked, and after
  // Stop the 0 refuses the install.
  const { approve, forgetGrants, boxes } = asking([2, 1, 1, 2, 0])
  const run = (question: Question) => Effect.runPromise(outcome(approve(question)))
  expect([await run(install), await run({ ...install, detail: "c" })]).toEqual(["allowed", "allowed"])
  expect([await run(install), await run({ ...install, onceOnly: true })]).toEqual(["allowed", "allowed"])
  expect(boxes).toHaveLength(2)
  expect([await run(upload), await run(upload)]).toEqual(["allowed", "allowed"])
  forgetGrants()
  expect(await run(install)).toBe("The user did not allow this: Install?")
  // Boxes for onceOnly questions lack the third button, which gives the 2s between the two 3s.
  expect(boxes.map(({ buttons }) => buttons?.length)).toEqual([3, 2, 2, 2, 3])
})

test("two requests that ask at the same time each have an answer of their own", async () => {
  // Both requests ask before either has an answer, so the grant from the first doesn't close the
  // second box, and its 0 still refuses.
  const { approve, boxes } = asking([2, 0])
  const both = [install, install].map((question) => Effect.runPromise(outcome(approve(question))))
  expect(await Promise.all(both)).toEqual(["allowed", "The user did not allow this: Install?"])
  expect(boxes).toHaveLength(2)
})

test("an answer that is no grant holds for one request", async () => {
  const { guardSite, mayRead, boxes } = asking([1, 1, 0, 1])
  // A new map for each call stands for one request; answers noted in it are gone with the next
  // call.
  const inOneRequest = <Value>(...work: ReadonlyArray<Effect.Effect<Value, unknown>>) =>
    Effect.runPromise(Effect.provideService(Effect.all(work), Answers, new Map()))
  // Both addresses lead to the same question, because its text names the host and not the page.
  // The second is answered from the map.
  await inOneRequest(guardSite("https://paypal.com/"), guardSite("https://paypal.com/pay"))
  expect(boxes).toHaveLength(1)
  const read = mayRead("https://paypal.com/button")
  // The answers 1, 0 and 1 serve one request each, and the second read of each pair reuses the
  // first's, even the refusal. The last request waits out the two-second rest in real time.
  const answers = [await inOneRequest(read, read), await inOneRequest(read, read), await inOneRequest(read, read)]
  expect(answers.flat()).toEqual([true, true, false, false, true, true])
  expect(boxes).toHaveLength(4)
})

test("a frame's question holds up other frames of its site, and nothing else", async () => {
  const { mayRead, boxes } = asking([])
  const told: Array<string> = []
  const read = (url: string) =>
    void Effect.runPromise(mayRead(url)).then((isAllowed) => told.push(`${isAllowed} ${url}`))
  // The first paypal.com frame holds its site's turn with a box that is never answered, so the
  // second shows none. wise.com has a turn of its own, and example.com raises no question.
  for (const url of [
    "https://paypal.com/button",
    "https://paypal.com/pay",
    "https://wise.com/",
    "https://example.com/",
  ])
    read(url)
  await vi.waitFor(() => expect(told).toEqual(["true https://example.com/"]))
  expect(boxes.map(({ message }) => message)).toEqual(["Let an agent use paypal.com?", "Let an agent use wise.com?"])
})

// The second frame waits for its turn and then finds the noted refusal. Without the turn both
// would ask before there was an answer to share.
test("frames of one site that are read at once share the answer that refuses them", async () => {
  const { mayRead, boxes } = asking([0])
  const both = Effect.forEach(["https://paypal.com/button", "https://paypal.com/pay"], (url) => mayRead(url), {
    concurrency: "unbounded",
  })
  expect(await Effect.runPromise(Effect.provideService(both, Answers, new Map()))).toEqual([false, false])
  expect(boxes).toHaveLength(1)
})

test("a question that the user doesn't answer is refused in a minute, in a window that was hidden", async () => {
  const { approve, shown } = asking([])
  const answer = await Effect.runPromise(
    Effect.raceFirst(outcome(approve(install)), Effect.andThen(TestClock.adjust("61 seconds"), Effect.never)).pipe(
      Effect.provide(TestClock.layer()),
    ),
  )
  expect([answer, shown]).toEqual(["The user did not allow this: Install?", ["shown"]])
})

test("a question has its minute from when the user can see it, which may be after another one", async () => {
  const { approve, boxes } = asking([])
  const told: Array<string> = []
  const ask = (question: Question) =>
    Effect.tap(outcome(approve(question)), () => Effect.sync(() => void told.push(question.kind)))
  const wait = Effect.gen(function* () {
    yield* TestClock.adjust("61 seconds")
    // The second box is seen at 61 seconds, when the first has just run out. At 120 seconds it has
    // had 59 and is still open; at 122 it is refused.
    boxes[1]?.onShown?.()
    yield* TestClock.adjust("59 seconds")
    told.push("a minute later")
    yield* TestClock.adjust("2 seconds")
    yield* Effect.never
  })
  const both = Effect.all([install, upload].map(ask), { concurrency: "unbounded" })
  await Effect.runPromise(Effect.raceFirst(both, wait).pipe(Effect.provide(TestClock.layer())))
  expect(told).toEqual(["extensions", "a minute later", "upload"])
})

test("after a refusal the next question leaves time to reach Stop", async () => {
  const { approve, boxes } = asking([0])
  const passed = Effect.gen(function* () {
    const counts: Array<number> = []
    // The pauses add up to 0, 1900 and 2100 milliseconds. The refusal at 0 holds questions back
    // until 2000, so the second box is there only at the last count.
    for (const pause of ["0 seconds", "1900 millis", "200 millis"] as const) {
      yield* TestClock.adjust(pause)
      counts.push(boxes.length)
    }
    return counts
  })
  const both = Effect.gen(function* () {
    yield* Effect.forkChild(outcome(approve(upload)))
    yield* outcome(approve(install))
    // Keeps this effect from ending, which would interrupt the forked question and could win the
    // race.
    return yield* Effect.never
  })
  const counts = await Effect.runPromise(Effect.raceFirst(both, passed).pipe(Effect.provide(TestClock.layer())))
  expect(counts).toEqual([1, 1, 2])
})

test("after Stop no question leaves time to reach it", async () => {
  const { approve, forgetGrants, boxes } = asking([0])
  const refuseAndStop = Effect.gen(function* () {
    yield* outcome(approve(install))
    forgetGrants()
    yield* Effect.forkChild(outcome(approve(install)))
    // Lets the forked question run without moving the clock, so its box can't be owed to a rest
    // that ran out.
    yield* TestClock.adjust("0 seconds")
  })
  await Effect.runPromise(Effect.provide(refuseAndStop, TestClock.layer()))
  expect(boxes).toHaveLength(2)
})

test("Stop takes back all that is asked", async () => {
  const { approve, forgetGrants, boxes } = asking([])
  const asked = Promise.all([install, upload].map((question) => Effect.runPromise(outcome(approve(question)))))
  // Boxes open asynchronously; waiting for both makes sure that Stop meets questions already on
  // screen.
  await vi.waitFor(() => expect(boxes).toHaveLength(2))
  forgetGrants()
  expect(await asked).toEqual(["The user did not allow this: Install?", "The user did not allow this: Upload?"])
})

test("each sensitive site is allowed by itself", async () => {
  // The 2 grants paypal.com alone, so its second page isn't asked about, while wise.com is a kind
  // of its own and takes the 0.
  const { guardSite, boxes } = asking([2, 0])
  const run = (url: string) => Effect.runPromise(outcome(guardSite(url)))
  expect(await run("https://example.com/")).toBe("allowed")
  expect([await run("https://paypal.com/"), await run("https://paypal.com/pay")]).toEqual(["allowed", "allowed"])
  expect(await run("https://wise.com/")).toContain("Let an agent use wise.com?")
  expect(boxes).toHaveLength(2)
})

test("a password manager is asked about wherever it shows something", async () => {
  // No request's map is provided here, so the first "Allow Once" isn't remembered and the same
  // question comes again, this time refused.
  const { guardSite, mayRead, boxes } = asking([1, 0])
  expect(await Effect.runPromise(mayRead(MENU))).toBe(true)
  expect(await Effect.runPromise(outcome(guardSite(MENU)))).toContain("The user did not allow this")
  expect(boxes.map(({ message }) => message)).toEqual(Array(2).fill("Let an agent open your password manager?"))
})
