/*
 * Checks the two prompts through their layers, by playing states and messages and comparing the
 * commands that come out, and then how a site is named in them. No real time passes: the end of
 * the wait is simply played as a message. The cases that matter most are those where one question
 * takes the place of another.
 */
import { promptHost } from "@ferrune/interface/kit"
import { type BrowserState, type PermissionPrompt as PermissionRequest, PromptId, SignInId } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { someState } from "../../../../../packages/protocol/src/testing.ts"
import { sendCommand } from "../../bridge/index.ts"
import { after, changed, ran } from "../layer/testing.ts"
import { PermissionPrompt, SignIn } from "./index.ts"

/**
 * Requests differ in their id alone, so a change between them can't be noticed by site or
 * permission.
 */
const asking = (id: string): BrowserState => {
  const prompt: PermissionRequest = {
    id: PromptId.make(id),
    origin: "https://a.example",
    embedder: null,
    permissions: ["Camera"],
    link: null,
  }
  return someState({ overlay: { _tag: "PermissionPrompt" }, prompt })
}

const signingIn = (id: string): BrowserState =>
  someState({
    overlay: { _tag: "SignIn" },
    signIn: { id: SignInId.make(id), host: "a.example", realm: "", proxy: false },
  })

const answer = (id: string, answer: "Allow" | "Dismiss") =>
  sendCommand({ _tag: "AnswerPermissionPrompt", id: PromptId.make(id), answer })

/**
 * Belongs to request 1 wherever it is played, also after request 2 has come.
 */
const armed = { _tag: "CompletedWaitBeforeArming", id: PromptId.make("1") } as const

test("a request can be dismissed at once, and is answered as soon as its buttons are armed", () => {
  // No wait has ended yet, so a click gives nothing while Escape already answers.
  const fresh = after(PermissionPrompt, changed(asking("1")), { _tag: "MovedPointer" })
  expect(ran(PermissionPrompt, fresh, { _tag: "ClickedAllow" })).toEqual([])
  expect(ran(PermissionPrompt, fresh, { _tag: "PressedEscape" })).toEqual([answer("1", "Dismiss")])

  // The same request arriving again must not disarm the buttons.
  const ready = after(PermissionPrompt, changed(asking("1")), armed, changed(asking("1")))
  expect(ran(PermissionPrompt, ready, { _tag: "ClickedAllow" })).toEqual([answer("1", "Allow")])

  // Request 2 replaces the armed request 1, and then a late end of the first wait comes in.
  // Neither may arm the buttons for request 2.
  const next = after(PermissionPrompt, changed(asking("1")), armed, changed(asking("2")), armed)
  expect(ran(PermissionPrompt, next, { _tag: "ClickedAllow" })).toEqual([])
})

test("what was typed to sign in is answered as it stands, and forgotten as soon as its question is gone", () => {
  // The spaces before the name and after the password would be lost if anything trimmed them.
  const typed = [
    changed(signingIn("1")),
    { _tag: "TypedUsername", value: " ada" },
    { _tag: "TypedPassword", value: "s3cret " },
  ] as const
  // The question arrives a second time with the same id, which must leave the typed text alone.
  const model = after(SignIn, ...typed, changed(signingIn("1")))
  const credentials = { username: " ada", password: "s3cret " }
  // Null stands for a question that was closed without signing in.
  const answerWith = (given: typeof credentials | null) => [
    sendCommand({ _tag: "AnswerSignIn", id: SignInId.make("1"), credentials: given }),
  ]
  expect(ran(SignIn, model, { _tag: "PressedEnter" })).toEqual(answerWith(credentials))
  expect(ran(SignIn, model, { _tag: "PressedOutside" })).toEqual(answerWith(null))
  // The question may go away altogether or give way to another, and the text must be gone in both
  // cases.
  for (const state of [someState(), signingIn("2")])
    expect(after(SignIn, ...typed, changed(state))).toMatchObject({ username: "", password: "" })
})

test.each([
  ["https://a.example", "a.example"],
  ["https://a.example:8443", "a.example:8443"],
  ["http://a.example", "http://a.example"],
  ["file://", "file://"],
])("%s asks as %s", (origin, host) => {
  expect(promptHost(origin)).toBe(host)
})
