/*
 * Tests the WebKit transport against a module made of two functions: `written` collects the
 * commands it would get, and `tell` plays its events. The request tests run on a test clock, so
 * the 15 seconds pass at once. The later tests follow key requests from a page to a prompt and
 * back, through the real runner from `securityKeys`.
 */
import { ProfileId } from "@ferrune/protocol"
import { Effect, Exit, Fiber } from "effect"
import { TestClock } from "effect/testing"
import { expect, test, vi } from "vitest"
import { securityKeys } from "../webauthn/host.ts"
import { webKitTransport } from "./bridge.ts"

const SCRIPT = { op: "script", id: 1, code: "1 + 1" } as const
const PROFILE = ProfileId.make("default")

/**
 * Each call makes a transport of its own, so serials start again at 1. The default prompt answers
 * "{}" at once.
 */
const connect = (prompt = (_origin: string, _request: string, _cancellation: AbortSignal) => Promise.resolve("{}")) => {
  const written: Array<Record<string, unknown>> = []
  const line = webKitTransport((text) => void written.push(JSON.parse(text)), vi.fn(), securityKeys(prompt))
  const tell = (event: object) => line.receive(JSON.stringify(event))
  return { ...line, written, tell }
}

/**
 * A success gives its value and a failure a list of causes, so "third" and ["no such page"] can't
 * be mistaken for each other.
 */
const reasonOf = (exit: Exit.Exit<unknown, { readonly cause: unknown }>): unknown =>
  Exit.isFailure(exit) ? exit.cause.reasons.map((reason) => "error" in reason && reason.error.cause) : exit.value

const withClock = <Value>(test: Effect.Effect<Value>) => Effect.runPromise(Effect.provide(test, TestClock.layer()))

test("requests get their own answers, in any order, and a failure in the module's words", () =>
  withClock(
    Effect.gen(function* () {
      const { transport, tell, written } = connect()
      const requests = yield* Effect.forEach([1, 2, 3], () => Effect.forkChild(transport.request(SCRIPT)))
      // Lets the forked requests run up to their writing; before that there would be no serials to
      // answer.
      yield* TestClock.adjust(0)
      expect(written.map(({ serial }) => serial)).toEqual([1, 2, 3])
      tell({ _tag: "Result", id: 3, value: "third" })
      tell({ _tag: "Result", id: 1, value: { first: true } })
      tell({ _tag: "Result", id: 2, value: null, error: "no such page" })
      const exits = yield* Effect.forEach(requests, Fiber.await)
      expect(exits.map(reasonOf)).toEqual([{ first: true }, ["no such page"], "third"])
    }),
  ))

test("a request ends without an answer after 15 seconds, and at once when the module stops", () =>
  withClock(
    Effect.gen(function* () {
      const { transport, tell, written } = connect()
      const late = yield* Effect.forkChild(transport.request(SCRIPT))
      yield* TestClock.adjust("15 seconds")
      // The request has timed out by now and serial 1 is no longer pending, so this answer changes
      // nothing.
      tell({ _tag: "Result", id: 1, value: "late" })
      expect(reasonOf(yield* Fiber.await(late))).toEqual(["WebKit request timed out"])

      const waiting = yield* Effect.forkChild(transport.request(SCRIPT))
      yield* TestClock.adjust(0)
      transport.quit()
      expect(reasonOf(yield* Fiber.await(waiting))).toEqual(["WebKit stopped"])
      expect(reasonOf(yield* Effect.exit(transport.request(SCRIPT)))).toEqual(["WebKit stopped"])
      transport.send({ op: "reload", id: 1 })
      // The two lines are the requests made before `quit`; neither the request nor the reload
      // after it was written.
      expect(written).toHaveLength(2)
    }),
  ))

test.each([
  ["no JSON", "{"],
  ["an unknown event", `{"_tag":"Party","id":1}`],
  ["a missing member", `{"_tag":"Commit","id":1}`],
])("%s is dropped, and the next event heard", (_, line) => {
  const warn = vi.spyOn(console, "warn").mockReturnValue()
  const { transport, receive, tell } = connect()
  const heard = vi.fn()
  transport.listen(heard)
  // Goes in as raw text, because `tell` would always produce valid JSON.
  receive(line)
  tell({ _tag: "Ready", id: 1 })
  expect(heard.mock.calls).toEqual([[{ _tag: "Ready", id: 1 }]])
  expect(warn).toHaveBeenCalledWith("Invalid WebKit event", line)
})

const KEY_REQUEST = { _tag: "SecurityKey", serial: 7, origin: "https://example.com", request: "{}" }

test("a page of a profile gets to the security keys, an interface page doesn't", async () => {
  const { transport, tell, written } = connect(async (origin, request) => `${origin} ${request}`)
  transport.send({ op: "create", id: 1, profile: PROFILE, store: null })
  transport.send({ op: "create", id: 2, profile: null, store: null })
  expect(written.map(({ keyScript }) => typeof keyScript)).toEqual(["string", "undefined"])
  // Page 2 has no runner, so its request gets no answer. It asks first, and the third line written
  // must still be page 1's.
  tell({ ...KEY_REQUEST, id: 2 })
  tell({ ...KEY_REQUEST, id: 1 })
  await vi.waitFor(() => expect(written).toHaveLength(3))
  expect(written[2]).toEqual({ op: "securityKey", id: 1, serial: 7, value: "https://example.com {}" })
})

// After a commit or a crash the runner is still there, and the page is answered with "null"
// instead of the prompt's "{}". After a dispose the runner is gone, and nothing is sent.
test.each([
  ["goes to another document", [{ _tag: "Commit", id: 1, url: "https://example.com/next" }], [{ value: "null" }]],
  ["crashes", [{ _tag: "Crash", id: 1 }], [{ value: "null" }]],
  ["is gone", [], []],
] as const)("a page that %s lets go of the security key", async (_, events, answers) => {
  const ended = vi.fn()
  const { transport, tell, written } = connect(
    (_origin, _request, cancellation) =>
      new Promise((answer) =>
        cancellation.addEventListener("abort", () => {
          ended()
          answer("{}")
        }),
      ),
  )
  transport.send({ op: "create", id: 1, profile: PROFILE, store: null })
  tell({ ...KEY_REQUEST, id: 1 })
  // The case without events stands for a page that the shell itself disposes of.
  if (events.length === 0) transport.send({ op: "dispose", id: 1 })
  events.forEach(tell)
  await vi.waitFor(() => expect(ended).toHaveBeenCalledOnce())
  // Gives the answer time to pass through the remaining promises, so that one sent wrongly after a
  // dispose would be seen.
  await new Promise(setImmediate)
  expect(written.filter(({ op }) => op === "securityKey")).toMatchObject(answers)
})
