import { SessionFailed, type SessionFetchOptions } from "@ferrune/engine"
import { DEFAULT_PROFILE_ID, makerAddresses, type WorkspaceRequest } from "@ferrune/protocol"
import { Effect, Fiber } from "effect"
import { TestClock } from "effect/testing"
import { expect, test } from "vitest"
import { makeCurrentWorkspace } from "./current-workspace.ts"
import { recordLink } from "./record-link.ts"
import { siteKey } from "./site-key.ts"
import { workspaceRequest } from "./workspace-request.ts"

const origin = "https://manage.example"
const site = "3f2a9c1e-5b7d-4e88-9a41-0c6d2e7f1b35"
const scope = siteKey(site)

type Asked = Partial<WorkspaceRequest>

/** Asks a service that gives this answer, or none before the given time has passed. */
const ask = async (request: Asked, answer: Response | Error | "never", passed = 0) => {
  const sent: Array<SessionFetchOptions & { readonly url: string }> = []
  const fetch = (_: string, url: string, options: SessionFetchOptions) => {
    sent.push({ url, ...options })
    if (answer === "never") return Effect.never
    return answer instanceof Error ? Effect.fail(new SessionFailed({ cause: answer })) : Effect.succeed(answer)
  }
  const asked: WorkspaceRequest = { id: "1", profile: DEFAULT_PROFILE_ID, scope, op: "Check", text: "", ...request }
  const reply = await Effect.gen(function* () {
    const waiting = yield* Effect.forkChild(workspaceRequest(fetch, DEFAULT_PROFILE_ID, asked))
    yield* TestClock.adjust(passed)
    return waiting.pollUnsafe() === undefined ? undefined : yield* Fiber.join(waiting)
  }).pipe(Effect.scoped, Effect.provide(TestClock.layer()), Effect.runPromise)
  return { reply, sent }
}

const json = (value: unknown) => Response.json(value)

test.each<[string, Asked, object]>([
  ["a search for one letter", { op: "Search", text: " a " }, { status: "ok", rows: [] }],
  ["a picture without a question", { op: "Ask", image: "data:image/png;base64,iVBO" }, { status: "unavailable" }],
  ["what only the browser does", { op: "Isolate", text: "x" }, { status: "denied" }],
  ["another profile", { profile: "other" }, { status: "denied" }],
])("%s sends nothing", async (_, request, expected) => {
  const { reply, sent } = await ask(request, "never")
  expect(reply).toMatchObject(expected)
  expect(sent).toEqual([])
})

test.each<[string, Asked, Response | Error, object]>([
  ["signed out", {}, new Response("{}", { status: 401 }), { status: "login" }],
  ["refused", {}, new Response("{}", { status: 403 }), { status: "denied" }],
  ["a page instead of JSON", {}, new Response("<p>"), { status: "unavailable" }],
  ["too much", {}, new RangeError(), { status: "unavailable" }],
  ["no connection", {}, new Error(), { status: "offline" }],
  [
    "another workspace",
    {},
    json({ scope: `org:${site.replace("3", "4")}`, unread: 1, items: [] }),
    { status: "changed" },
  ],
  ["fewer than none", {}, json({ scope: `org:${site}:x`, unread: -3, items: [] }), { status: "ok", unread: 0 }],
  [
    "an empty conversation",
    { op: "History" },
    json({ messages: [{ role: "system", content: "?" }] }),
    { answer: "Aucun message." },
  ],
  [
    "a conversation",
    { op: "History" },
    json({
      messages: Array.from({ length: 9 }, (_, at) => ({ role: at % 2 ? "assistant" : "user", content: `${at}` })),
    }),
    { answer: expect.stringMatching(/^Assistant · 1\n\nVous · 2\n\n.*Vous · 8$/s) },
  ],
])("the reply tells of %s", async (_, request, answer, expected) => {
  expect((await ask(request, answer)).reply).toMatchObject(expected)
})

test("an answer has ten seconds, and the assistant's ninety", async () => {
  const ten = 10_000
  expect((await ask({}, "never", ten - 1)).reply).toBeUndefined()
  expect((await ask({}, "never", ten)).reply).toMatchObject({ status: "offline" })
  expect((await ask({ op: "Ask", text: "?" }, "never", 9 * ten - 1)).reply).toBeUndefined()
  expect((await ask({ op: "Ask", text: "?" }, "never", 9 * ten)).reply).toMatchObject({ status: "offline" })
})

test("a question goes out with its picture, as the management app's own would", async () => {
  const image = "data:image/jpeg;base64,iVBO"
  const { sent } = await ask({ op: "Ask", text: " Quoi ? ", image }, json({ answer: "" }))
  expect(sent).toMatchObject([
    { method: "POST", redirect: "error", cached: false, headers: { "x-manage-scope": scope } },
  ])
  expect(JSON.parse(String(sent[0]?.body))).toEqual({
    engine: "tenant",
    images: [{ name: "Capture.jpg", dataUrl: image }],
    operation: "turn",
    request_id: expect.stringMatching(/^[\da-f-]{36}$/),
    message: "Quoi ?",
    profile: "conversation",
    context: { kind: "page", path: "/manage/ai-chat" },
  })
})

test("a workspace key is the site's number in base 58", () => {
  expect(siteKey("00000000-0000-0000-0000-000000000000")).toBe("1".repeat(22))
  expect(siteKey("FFFFFFFF-ffff-ffff-ffff-ffffffffffff")).toBe("YcVfxkQb6JRzqk5kF2tNLv")
  expect([site.slice(1), site.replaceAll("-", "")].map(siteKey)).toEqual(["", ""])
})

test("only records can be opened from a link of the service", () => {
  const maker = { ...makerAddresses, manageOrigin: origin }
  const linkOf = (path: string) => recordLink(path, scope, maker).replace(`${origin}/manage/s/${scope}`, "…")
  expect(["/manage/crm/tasks", "/manage/crm?tab=2"].map(linkOf)).toEqual(["…/crm/tasks", "…/crm?tab=2"])
  const refused = [
    `/manage/s/${scope}/crm`,
    "/manage/switch",
    "/manage/../api/x",
    "/manage/%2e%2e/api/x",
    "/manage/a%2Fb",
    "/manage/crm?next=%5Cx",
    "/manage/a\\b",
    "/manage/a b",
    "/manage/crm?WS=1",
    "/manage/crm?myTOKEN=1",
    "//other.example/manage/crm",
    "https://other.example/manage/crm",
  ]
  expect(refused.filter((path) => linkOf(path) !== "")).toEqual([])
})

test("a profile's workspace is remembered while one of its tabs is there", () => {
  const current = makeCurrentWorkspace(origin)
  const page = `${origin}/manage/s/${scope}/crm`
  const at = (shown: string, ...all: ReadonlyArray<string>) =>
    current({ id: DEFAULT_PROFILE_ID, private: false, shown, all: () => [shown, ...all] })
  expect([at("https://a.test/"), at(page), at("https://a.test/", page)]).toEqual(["", scope, scope])
  expect([at("https://a.test/"), at("https://a.test/", page)]).toEqual(["", ""])
  expect([at(page), at(`${origin}/manage/login`, page), at("https://a.test/", page)]).toEqual([scope, "", ""])
  expect(current({ id: DEFAULT_PROFILE_ID, private: true, shown: page, all: () => [page] })).toBe("")
})
