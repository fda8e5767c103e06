/*
 * Checks which cookies an address gets, and what is carried from one session to another. The
 * in-memory `jar` stands for a session and picks its cookies with the real `cookiesForUrl`, so the
 * second test covers both functions together.
 */
import { type Cookie, SessionFailed } from "@ferrune/engine"
import { Effect } from "effect"
import { expect, test } from "vitest"
import { carryCookies, cookiesForUrl } from "./cookies.ts"

const cookie = (name: string, details: Partial<Cookie> = {}): Cookie => ({
  url: "https://shop.example.com/",
  name,
  value: "new",
  path: "/",
  secure: true,
  httpOnly: false,
  sameSite: "lax",
  ...details,
})

// A domain also covers the hosts below it, but only after a dot: `badexample.com` doesn't end with
// `.example.com`. An address that can't be parsed has no host, and so gets nothing.
test.each([
  ["its own host", {}, "https://shop.example.com/any", true],
  ["no host below it", {}, "https://a.shop.example.com/", false],
  ["the hosts below its domain", { domain: ".example.com" }, "https://a.b.example.com/", true],
  ["the domain itself", { domain: "example.com" }, "https://example.com/", true],
  ["no host that only ends alike", { domain: ".example.com" }, "https://badexample.com/", false],
  ["no site without a domain", { url: "nonsense" }, "nonsense", false],
])("a cookie goes to %s", (_, details, url, isSent) => {
  expect(cookiesForUrl([cookie("c", details)], url)).toHaveLength(isSent ? 1 : 0)
})

const jar = (...cookies: ReadonlyArray<Cookie>) => {
  // The domain is part of the key, so the two cookies named "both" are stored side by side.
  const stored = new Map(cookies.map((each) => [`${each.name} ${each.domain}`, each]))
  return {
    stored,
    cookiesFor: (url: string) => Effect.succeed(cookiesForUrl([...stored.values()], url)),
    setCookie: (each: Cookie) =>
      each.name === "refused"
        ? Effect.fail(new SessionFailed({ cause: "No" }))
        : Effect.sync(() => void stored.set(`${each.name} ${each.domain}`, each)),
  }
}

test.each([
  ["Fill", "old"],
  ["Replace", "new"],
] as const)("%s carries what can be set, and a cookie that is there keeps its value or not", async (mode, value) => {
  // "Fill" drops only the "both" without a domain, since its twin for `.example.com` has another
  // key. The refused cookie is logged and the others still go. Overwriting keeps an entry's place
  // in the map, so the order is the same in both modes.
  const from = jar(cookie("refused"), cookie("both"), cookie("both", { domain: ".example.com" }), cookie("one"))
  const into = jar(cookie("both", { value: "old" }))
  await Effect.runPromise(carryCookies(from, into, "https://shop.example.com/", mode))
  const carried = [...into.stored.values()].map((each) => [each.name, each.domain, each.value])
  expect(carried).toEqual([
    ["both", undefined, value],
    ["both", ".example.com", "new"],
    ["one", undefined, "new"],
  ])
})
