import { once } from "node:events"
import { createServer, type IncomingMessage, type ServerResponse } from "node:http"
import type { AddressInfo } from "node:net"
import { Effect } from "effect"
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest"
import { makeGitHub } from "./github.ts"

type Answer = (response: ServerResponse, request: IncomingMessage) => unknown

let api = ""
let asked: Array<URL> = []
let answer: Answer
const server = createServer((request, response) => {
  asked.push(new URL(request.url ?? "", api))
  response.setHeader("content-type", "application/json")
  answer(response, request)
})

beforeAll(async () => {
  server.listen(0, "127.0.0.1")
  await once(server, "listening")
  api = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
beforeEach(() => {
  asked = []
})
afterAll(() => void server.close())

const pull = (number: number, draft?: boolean) => ({
  html_url: `https://github.com/refuges/atlas/pull/${number}`,
  title: `Pull ${number}`,
  number,
  repository_url: `${api}/repos/refuges/atlas`,
  ...(draft === undefined ? {} : { draft }),
})
const listing =
  (reviews: ReadonlyArray<object>, authored: ReadonlyArray<object>): Answer =>
  (response, { url = "" }) =>
    response.end(JSON.stringify({ items: url.includes("review-requested") ? reviews : authored }))
const refusing =
  (status: number, headers: Record<string, string> = {}): Answer =>
  (response) =>
    response.writeHead(status, headers).end(JSON.stringify({ message: "No more" }))

const read = (github: ReturnType<typeof makeGitHub>) =>
  Effect.runPromise(
    Effect.match(github.pullRequests, {
      onSuccess: (items) => items.map(({ number, role, draft, repository }) => [number, role, draft, repository]),
      onFailure: (failure) => (failure._tag === "GitHubSignedOut" ? "signed out" : failure.message),
    }),
  )
const signedIn = () => makeGitHub({ api, findToken: Effect.succeed("secret") })

test("reviews come first, and what is also the user's own is listed once", async () => {
  answer = (response, request) => {
    expect(request.headers).toMatchObject({ authorization: "Bearer secret", "x-github-api-version": "2022-11-28" })
    return listing([pull(3), pull(1)], [pull(1), pull(2, true)])(response, request)
  }
  expect(await read(signedIn())).toEqual([
    [3, "Reviewer", false, "refuges/atlas"],
    [1, "Reviewer", false, "refuges/atlas"],
    [2, "Author", true, "refuges/atlas"],
  ])
  const queries = asked.map(({ searchParams }) => searchParams.get("q"))
  expect(queries.every((query) => query?.startsWith("is:pr is:open archived:false "))).toBe(true)
})

test("a refused sign-in is looked up again at the next read, and one that holds is not", async () => {
  const tokens = ["", "old", "new"]
  const used: Array<string | undefined> = []
  const github = makeGitHub({ api, findToken: Effect.sync(() => tokens.shift() ?? "none is left") })
  answer = (response, request) => {
    used.push(request.headers.authorization)
    return (request.headers.authorization === "Bearer new" ? listing([], []) : refusing(401))(response, request)
  }
  expect([await read(github), await read(github), await read(github), await read(github)]).toEqual([
    "signed out",
    "signed out",
    [],
    [],
  ])
  expect(new Set(used)).toEqual(new Set(["Bearer old", "Bearer new"]))
})

test("GitHub's faults are tried again, its refusals told, and its rest respected", async () => {
  let failures = 2
  answer = (response, request) => (failures-- > 0 ? refusing(502) : listing([pull(1)], []))(response, request)
  expect(await read(signedIn())).toHaveLength(1)

  answer = refusing(422)
  asked = []
  expect(await read(signedIn())).toBe("GitHub answered 422: No more")
  expect(asked.length).toBeLessThanOrEqual(2)
  answer = (response) => response.end('{"items": [{}]}')
  expect(await read(signedIn())).toBe("GitHub answered with something unexpected")

  const github = signedIn()
  answer = refusing(403, { "x-ratelimit-remaining": "0", "x-ratelimit-reset": String(Date.now() / 1000 + 60) })
  expect(await read(github)).toBe("GitHub answered 403: No more")
  asked = []
  expect([await read(github), asked.length]).toEqual(["GitHub answered 403: No more", 0])
})
