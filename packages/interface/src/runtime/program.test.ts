/*
 * Runs Program without any component, on a small model whose commands ask questions that stay open
 * until the test answers them by hand. Commands, subscriptions and reports leave their traces in
 * `noted`, while `answers` holds the function that settles each question. Both are emptied before
 * every test, and `reportError` is replaced by a mock.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { command } from "./command.ts"
import { type Next, Program } from "./program.ts"
import { type Emit, subscription } from "./subscription.ts"

const noted: Array<string> = []
const note = (fact: string) => void noted.push(fact)

const answers = new Map<string, (answer: string) => void>()
/**
 * Each mode gets a name of its own, because running commands are matched by name.
 */
const asking = (mode: "overlap" | "replace") =>
  command(`test/Ask-${mode}`, {
    mode,
    run: ({ question }: { readonly question: string }, signal) => {
      note(`asked ${question}`)
      // Giving up only leaves a note and the promise stays open, so a test can still answer and
      // see that the late answer is dropped.
      signal.addEventListener("abort", () => note(`gave up ${question}`))
      return new Promise<string>((answer) => answers.set(question, answer))
    },
  })
const ask = { overlap: asking("overlap"), replace: asking("replace") }

const ticks = subscription("test/Ticks", ({ every }: { readonly every: number }, emit: Emit<number>) => {
  note(`ticking every ${every}`)
  // Emits before the function that stops it is returned, so the program gets a message while it is
  // still starting the subscription.
  emit(every)
  return () => note(`stopped every ${every}`)
})

type Message =
  | { readonly _tag: "Asked"; readonly mode: keyof typeof ask; readonly questions: ReadonlyArray<string> }
  | { readonly _tag: "Answered"; readonly answer: string }
  | { readonly _tag: "ChoseEvery"; readonly every: number }
  | { readonly _tag: "Broke" }
type Model = { readonly facts: ReadonlyArray<string>; readonly every: number | null }

const answered = (answer: string): Message => ({ _tag: "Answered", answer })

const update = (model: Model, message: Message): Next<Model, Message, string> => {
  switch (message._tag) {
    case "Asked":
      return [model, message.questions.map((question) => ask[message.mode]({ question }, answered))]
    case "Answered":
      // The answer is stored and also reported, so it shows up both in the model and in `noted`.
      return [{ ...model, facts: [...model.facts, message.answer] }, [], message.answer]
    case "ChoseEvery":
      return [{ ...model, every: message.every }]
    case "Broke":
      throw new Error("broken on purpose")
  }
}

const start = () => {
  const program = new Program<{}, Model, Message, string>(
    {
      init: () => [{ facts: [], every: null }],
      update,
      subscriptions: ({ every }) => (every === null ? [] : [ticks({ every }, (value) => answered(`tick ${value}`))]),
    },
    {},
    { changed: () => {}, report: (report) => note(`reported ${report}`) },
  )
  program.start()
  return program
}

/**
 * Pending promise callbacks run before setImmediate's does, so by then the answers given have been
 * delivered or dropped.
 */
const settled = () => new Promise((resolve) => setImmediate(resolve))
const reported = vi.fn()

beforeEach(() => {
  noted.length = 0
  answers.clear()
  vi.stubGlobal("reportError", reported.mockClear())
})
afterEach(() => vi.unstubAllGlobals())

test.each([
  { mode: "overlap", log: ["asked a", "asked b"], facts: ["b", "a"] },
  { mode: "replace", log: ["asked a", "gave up a", "asked b"], facts: ["b"] },
] as const)("commands of mode $mode run as it says", async ({ mode, log, facts }) => {
  const program = start()
  program.send({ _tag: "Asked", mode, questions: ["a", "b"] })
  // Answered in reverse: `overlap` keeps b, a, the order of answering and not of asking. With
  // `replace`, asking b has already aborted a, so only b arrives.
  answers.get("b")?.("b")
  answers.get("a")?.("a")
  await settled()
  // A promise settles once, so this second answer must add no fact.
  answers.get("b")?.("b")
  await settled()
  expect(noted.filter((fact) => !fact.startsWith("reported"))).toEqual(log)
  expect(program.model.facts).toEqual(facts)
})

test("a subscription lives while it is named with the same arguments, and its first value waits its turn", () => {
  const program = start()
  program.send({ _tag: "ChoseEvery", every: 1 })
  program.send({ _tag: "ChoseEvery", every: 1 })
  program.send({ _tag: "ChoseEvery", every: 2 })
  program.end()
  // The second ChoseEvery with 1 leaves no trace. Going over to 2 stops the old subscription
  // before the new one starts, and the end of the program stops the last.
  expect(noted).toEqual([
    "ticking every 1",
    "reported tick 1",
    "stopped every 1",
    "ticking every 2",
    "reported tick 2",
    "stopped every 2",
  ])
})

test("a failed update or command is reported and leaves the component working", async () => {
  const program = start()
  program.send({ _tag: "Broke" })
  program.send(answered("still here"))
  // The update that threw left the model as it was, and the next message was still handled.
  expect(program.model.facts).toEqual(["still here"])
  expect(reported).toHaveBeenCalledExactlyOnceWith(new Error("broken on purpose"))
})

test("an ended component gives its commands up and takes no messages", async () => {
  const program = start()
  program.send({ _tag: "Asked", mode: "overlap", questions: ["a"] })
  program.end()
  // The promise does resolve, but its signal was aborted by then, so no message comes of it.
  answers.get("a")?.("too late")
  await settled()
  expect(noted).toEqual(["asked a", "gave up a"])
  expect(program.model.facts).toEqual([])
})
