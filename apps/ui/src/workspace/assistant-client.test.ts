/*
 * Checks how a request to the assistant settles: by its own reply, by being replaced, or by
 * running out of time. A hand-driven bridge stands in for the real one, recording requests and
 * sending replies when told, and fake timers let the waiting pass at once.
 */
import type { AgencyReply, AgencyRequest } from "@ferrune/protocol"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { askAssistant } from "./assistant-client.ts"

const place = { profile: "default", scope: "", tab: "t" }

const connect = () => {
  const sent: Array<AgencyRequest> = []
  const listeners = new Set<(reply: AgencyReply) => void>()
  return {
    sent,
    listeners,
    reply: (id = "", message = "") => listeners.forEach((tell) => tell({ id, ok: true, message })),
    askAssistant: (request: AgencyRequest) => void sent.push(request),
    followAssistant: (tell: (reply: AgencyReply) => void) => {
      listeners.add(tell)
      // Removes the listener, so the set's size shows whether a settled request has let go.
      return () => void listeners.delete(tell)
    },
  }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test("only the reply to this very request counts", async () => {
  const bridge = connect()
  const answer = askAssistant({ place, request: { op: "Inspect" } }, undefined, bridge)
  // A reply with a foreign id comes first; had it counted, the message would be "no".
  bridge.reply("another", "no")
  bridge.reply(bridge.sent[0]?.id, "yes")
  expect(await answer).toMatchObject({ ok: true, message: "yes" })
  expect(bridge.listeners.size).toBe(0)
})

test("a request that is replaced, unanswered or never answered settles all the same", async () => {
  const bridge = connect()
  const replacing = new AbortController()
  const replaced = askAssistant({ place, request: { op: "Inspect" } }, replacing.signal, bridge)
  replacing.abort()
  expect(await replaced).toMatchObject({ ok: false, message: "Opération remplacée." })

  const slow = askAssistant({ place, request: { op: "Share" } }, undefined, bridge)
  const quick = askAssistant({ place, request: { op: "Inspect" } }, undefined, bridge)
  // Twenty seconds end the wait for "Inspect" but not for "Share", which still takes its reply
  // afterwards.
  vi.advanceTimersByTime(20_000)
  expect((await quick).message).toMatch(/^Réponse non reçue/)
  // Index 1 is the "Share" request, as the replaced one was sent before it.
  bridge.reply(bridge.sent[1]?.id, "Lien public créé.")
  expect((await slow).ok).toBe(true)
  // Settles with an empty message though no reply is sent and no time passes.
  expect(await askAssistant({ place, request: { op: "Restore" } }, undefined, bridge)).toMatchObject({ message: "" })
})
