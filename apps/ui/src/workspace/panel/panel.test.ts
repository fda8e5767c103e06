/*
 * Checks the panel's update as a pure function: messages go in, and the model, commands and
 * reports that come out are compared without drawing anything. `after` runs a series of messages
 * and `replied` answers the request that a model waits for, so a test reads as a conversation.
 * Together the tests cover late answers, the length of the thread, signing out and in again, short
 * searches and opening from a hidden sidebar.
 */
import { focusElement } from "@ferrune/interface/runtime"
import type { WorkspaceReply } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { sendAction } from "../../bridge/index.ts"
import type { Message } from "./message.ts"
import { firstModel, type Model, type PanelArgs } from "./model.ts"
import { QUERY_FIELD, update } from "./update.ts"

const args: PanelArgs = {
  place: { profile: "default", scope: "abc", tab: "t", url: "https://quai.example/", tabs: [] },
  hasManage: true,
  known: undefined,
  memory: {},
  sidebarVisible: true,
  mac: false,
  sync: "off",
}

/**
 * A successful but empty reply; `over` is spread last, so a test names just the fields that matter
 * to it.
 */
const answer = (over: Partial<WorkspaceReply>): WorkspaceReply => ({
  id: "",
  profile: "default",
  scope: "abc",
  status: "ok",
  unread: 0,
  answer: "",
  rows: [],
  ...over,
})

/**
 * Keeps the model of each step and drops its commands and reports; tests that look at those call
 * `update` themselves.
 */
const after = (messages: ReadonlyArray<Message>, from: Model = firstModel(args)): Model =>
  messages.reduce((model, message) => update(model, message, args)[0], from)

/**
 * Takes the number from the model itself, so the reply always counts as the one awaited. A late
 * reply has to be built by hand.
 */
const replied = (model: Model, reply: WorkspaceReply | null, op: "Ask" | "History" | "Search" = "Ask", text = "?") =>
  after([{ _tag: "GotReply", number: model.requests, request: { op, text }, reply }], model)

const asking = (text = "?") =>
  [
    { _tag: "ChosePanel", name: "Ask" },
    { _tag: "Asked", request: { op: "Ask", text } },
  ] as const

test("an answer that the panel no longer waits for changes nothing", () => {
  const waiting = after([{ _tag: "ChosePanel", name: "Search", text: "quai" }])
  expect(waiting.results._tag).toBe("Waiting")
  // Typing after the search was sent makes its answer outdated, though the late reply still
  // carries the number of that search.
  const typing = after([{ _tag: "TypedQuery", query: "quais" }], waiting)
  const late: Message = {
    _tag: "GotReply",
    number: waiting.requests,
    request: { op: "Search", text: "quai" },
    reply: answer({ answer: "late" }),
  }
  // Compares by identity: an ignored reply must give back the very same model, not an equal copy.
  expect(after([late], typing)).toBe(typing)
  // A null reply stands for a failed request and shows as plain text, not as `Refused`.
  expect(replied(waiting, null, "Search").results).toEqual({ _tag: "Text", text: "Connexion impossible." })
})

test("the thread keeps its last six questions, and the history replaces it", () => {
  let model = after(asking("0"))
  // Seven questions, "0" to "6", are answered, which makes 14 entries. The last 12 stay, so "0"
  // and its answer fall out and "Vous · 1" comes first.
  for (let at = 0; at < 7; at++) {
    model = replied(model, answer({ answer: `a${at}` }), "Ask", `${at}`)
    model = after([{ _tag: "Asked", request: { op: "Ask", text: `${at + 1}` } }], model)
  }
  expect([model.thread.length, model.thread[0]?.text]).toEqual([12, "Vous · 1"])
  expect(replied(model, answer({ answer: "all" }), "History").thread).toEqual([{ mine: false, text: "all" }])
})

test("a background answer that the user is signed out closes what takes a sign-in to see", () => {
  const talking = replied(after(asking()), answer({ answer: "secret" }))
  const polling = after([{ _tag: "DuePoll" }], talking)
  // The number must be that of the running poll, just as a reply needs that of its request.
  const signedOut: Message = { _tag: "GotPoll", number: polling.polls, reply: answer({ status: "login" }) }
  const [model, , report] = update(polling, signedOut, args)
  expect([model.panel, model.thread, report]).toEqual([null, [], { _tag: "SignedOut" }])
  // The calculators need no sign-in, so the same answer leaves them open.
  const calculating = after([{ _tag: "ChosePanel", name: "Vat" }, { _tag: "DuePoll" }])
  expect(after([{ ...signedOut, number: calculating.polls }], calculating).panel?.name).toBe("Vat")
})

test("once the user is signed in again, the panel asks anew who it is", () => {
  const out = replied(after(asking()), answer({ status: "login" }))
  expect(out.signedOut).toBe(true)
  const reply = {
    _tag: "GotReply",
    number: out.requests,
    request: { op: "Check", text: "" },
    reply: answer({}),
  } as const
  const [model, commands = []] = update(out, reply, args)
  // The one command is the new request for the directory.
  expect([model.signedOut, commands.length]).toEqual([false, 1])
  // The same reply again asks for nothing, because the model no longer counts as signed out.
  expect(update(model, reply, args)[1]).toEqual([])
})

// The query has three characters with its blanks but one without them, and it is the latter that
// counts.
test("a single letter is no search", () => {
  const { results } = after([
    { _tag: "ChosePanel", name: "Search" },
    { _tag: "TypedQuery", query: " a " },
    { _tag: "SubmittedQuery" },
  ])
  expect(results).toEqual({ _tag: "Text", text: "Saisissez au moins deux caractères." })
})

test("a panel that is called while the sidebar is hidden brings that, and opens once it is there", () => {
  const hidden = { ...args, sidebarVisible: false }
  const called: Message = { _tag: "CalledPanel", name: "Sites" }
  const [waiting, commands] = update(firstModel(hidden), called, hidden)
  expect([waiting.panel, commands]).toEqual([null, [sendAction("ToggleSidebar")]])
  // A change of place while the sidebar is still hidden mustn't open the panel yet.
  const [elsewhere] = update(waiting, { _tag: "ChangedPlace" }, hidden)
  expect(elsewhere.panel).toBeNull()
  const [open, openings = []] = update(elsewhere, { _tag: "ChangedPlace" }, args)
  expect([open.panel?.name, open.awaited]).toEqual(["Sites", null])
  expect(openings).toContainEqual(focusElement(QUERY_FIELD))
  // The awaited panel is used up, so a further change of place doesn't open it a second time.
  expect(update(open, { _tag: "ChangedPlace" }, args)[0]).toEqual(open)
})
