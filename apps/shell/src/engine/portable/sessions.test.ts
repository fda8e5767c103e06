/*
 * Runs a session on the disk and one in memory against a transport that records whatever it is
 * given, then compares the whole record in order. Both sessions get a page, and the first is asked
 * for cookies. When their scope ends, each page is disposed of before its profile is retired, the
 * later session first.
 */
import type { SessionHandlers } from "@ferrune/engine"
import { ProfileId } from "@ferrune/protocol"
import { Effect } from "effect"
import { expect, test } from "vitest"
import type { Command, Request } from "./command.ts"
import { makePortablePlatform } from "./platform.ts"

const SHOP = {
  url: "https://shop.example/",
  name: "cart",
  value: "1",
  path: "/",
  secure: true,
  httpOnly: false,
} as const
/**
 * The transport returns both for each request, so the expected single cookie shows that the
 * session itself picks by address.
 */
const COOKIES = [
  { ...SHOP, sameSite: "lax" },
  { ...SHOP, sameSite: "lax", url: "https://other.example/" },
]

test("profiles keep their data apart, private ones in memory, and take their pages with them", () =>
  Effect.gen(function* () {
    const sent: Array<Command | Request> = []
    const { engine } = yield* makePortablePlatform({
      root: "/data",
      idStep: -1,
      persistent: true,
      transport: {
        name: "Test",
        isolatedWorlds: true,
        listen: () => () => {},
        send: (command) => void sent.push(command),
        request: (request) =>
          Effect.sync(() => {
            sent.push(request)
            return COOKIES
          }),
        quit: () => {},
      },
    })
    const open = (name: string, storage: "Memory" | "Persistent") =>
      engine.createSession({ profile: ProfileId.make(name), storage, preinstall: [] }, {} as SessionHandlers)
    // A scope of its own closes the sessions before the record is compared, while the platform is
    // still open.
    yield* Effect.scoped(
      Effect.gen(function* () {
        const session = yield* open("default", "Persistent")
        engine.createPageView(session)
        engine.createPageView(yield* open("hidden", "Memory"))
        expect(yield* session.cookiesFor("https://shop.example/cart")).toEqual([COOKIES[0]])
      }),
    )
    // This name has to come out the same on each run, or a profile wouldn't find its data again.
    const store = "a0954e66-3b29-49f4-a393-e45aa515e514"
    // Pages count down from -1 because of `idStep`; commands for a whole profile carry 0.
    expect(sent).toEqual([
      { op: "create", id: -1, profile: "default", store },
      { op: "create", id: -2, profile: "hidden", store: null },
      { op: "cookies", id: 0, profile: "default", store },
      { op: "dispose", id: -2 },
      { op: "retire", id: 0, profile: "hidden" },
      { op: "dispose", id: -1 },
      { op: "retire", id: 0, profile: "default" },
    ])
  }).pipe(Effect.scoped, Effect.runPromise))
