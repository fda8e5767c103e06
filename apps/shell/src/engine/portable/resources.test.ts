/*
 * Checks that a request for a resource leads to exactly one command with the same number, whether
 * the handler answers, refuses or breaks, or no handler fits. Each row has an address, a handler
 * and the expected data.
 */
import { Effect } from "effect"
import { expect, test, vi } from "vitest"
import type { Command } from "./command.ts"
import { makeResources } from "./resources.ts"

const MISSING = { data: "", mime: "" }
const OCTETS = "application/octet-stream"

test.each<[string, string, () => Effect.Effect<Response>, object]>([
  [
    "what is served",
    "vesk-icon://a/b",
    () => Effect.succeed(new Response("{}", { headers: { "content-type": "text/json" } })),
    { data: "e30=", mime: "text/json" },
  ],
  [
    "bytes of no kind",
    "vesk-icon://a",
    () => Effect.succeed(new Response(Uint8Array.of(255))),
    { data: "/w==", mime: OCTETS },
  ],
  ["what is refused", "vesk-icon://a", () => Effect.succeed(new Response("no", { status: 404 })), MISSING],
  ["a handler that breaks", "vesk-icon://a", () => Effect.die(new Error("broken")), MISSING],
  ["a scheme without a handler", "other://a", () => Effect.succeed(new Response("{}")), MISSING],
  ["no address", "nothing", () => Effect.succeed(new Response("{}")), MISSING],
])("a page that asks for %s gets an answer", async (_, url, handler, answer) => {
  const send = vi.fn<(command: Command) => void>()
  const resources = makeResources({ send }, Effect.runFork)
  resources.serve("vesk-icon", handler)
  resources.answer({ _tag: "Resource", id: 4, url })
  // The body is read asynchronously, hence the wait. Comparing the whole list of calls would also
  // show a second answer.
  await vi.waitFor(() => expect(send.mock.calls).toEqual([[{ op: "resource", id: 4, ...answer }]]))
})
