/*
 * Tests the path from written rules to a decision: rules are compiled, put into a `RuleIndex` and
 * judged against made-up requests. The helpers fill in a plain request and a blocking rule, so
 * that each test names only what matters to it. Covered are the matching of conditions, the order
 * among rules and extensions, the allowances of documents, and header changes.
 */
import { expect, test } from "vitest"
import { compileRules } from "./compile.ts"
import { changeHeaders, judge, type RuleSets } from "./judge.ts"
import type { RequestRule, RuledRequest } from "./rule.ts"
import { RuleIndex } from "./rule-index.ts"

/**
 * Unless told otherwise, this is a script that a page on news.example.com asks for in page 1. The
 * conditions on initiators, kinds and tabs below rest on these values.
 */
const request = (url: string, more: Partial<RuledRequest> = {}): RuledRequest => ({
  url,
  host: new URL(url).hostname,
  method: "get",
  type: "script",
  initiator: "news.example.com",
  top: "news.example.com",
  page: 1,
  ...more,
})

/**
 * All rules share the id 1, so these tests can't tell from an id which rule decided.
 */
const rule = (
  condition: RequestRule["condition"],
  action: Partial<RequestRule["action"]> = {},
  priority = 1,
): RequestRule => ({
  id: 1,
  priority,
  condition,
  action: { type: "block", ...action },
})

const setsOf = async (...rules: ReadonlyArray<RequestRule>) => {
  return new Map([["set", new RuleIndex(await compileRules(rules))]])
}

/**
 * Each further argument is one extension, named "0", "1" and so on, and judged in that order. The
 * result is "goes on", "blocked" or the address redirected to. No allowances are inherited.
 */
const outcome = async (
  asked: RuledRequest,
  ...extensions: ReadonlyArray<ReadonlyArray<RequestRule>>
): Promise<string> => {
  const sets = new Map<string, RuleSets>()
  for (const [number, rules] of extensions.entries()) sets.set(String(number), await setsOf(...rules))
  const { verdict } = judge(asked, sets, new Map())
  return verdict === undefined ? "goes on" : (verdict.redirect ?? "blocked")
}

// Each row holds a condition, the addresses it has to block, and those it has to leave alone. An
// expression that doesn't compile, such as "(", matches nothing and must not throw. The rows for
// images and for tab -1 fail to match because the request is a script in page 1.
test.each<[RequestRule["condition"], ReadonlyArray<string>, ReadonlyArray<string>]>([
  [
    { urlFilter: "||ads.net^" },
    ["https://ads.net/", "http://x.ads.net:80/a"],
    ["https://badads.net/", "https://a.com/ads.net/"],
  ],
  [{ urlFilter: "||ads.net/x" }, ["https://ads.net/xy"], ["https://ads.net/y"]],
  [{ urlFilter: "|https://a.com/*.js|" }, ["https://a.com/b/c.JS"], ["https://a.com/b.js?c", "http://a.com/b.js"]],
  [
    { urlFilter: "/banner^", isUrlFilterCaseSensitive: true },
    ["https://a.com/banner/", "https://a.com/banner"],
    ["https://a.com/banners", "https://a.com/Banner"],
  ],
  [{ urlFilter: "ad_" }, ["https://a.com/ad_1"], ["https://a.com/ad1"]],
  [{ regexFilter: "\\/\\d{3}\\.gif$" }, ["https://a.com/123.gif"], ["https://a.com/12.gif"]],
  [{ regexFilter: "(" }, [], ["https://a.com/("]],
  [
    { requestDomains: ["b.com"], excludedRequestDomains: ["good.b.com"] },
    ["https://x.b.com/"],
    ["https://good.b.com/", "https://bb.com/"],
  ],
  [
    { initiatorDomains: ["example.com"], domainType: "thirdParty" },
    ["https://a.com/"],
    ["https://static.example.com/"],
  ],
  [{ excludedInitiatorDomains: ["news.example.com"] }, [], ["https://a.com/"]],
  [{ resourceTypes: ["image"] }, [], ["https://a.com/"]],
  [{ tabIds: [-1] }, [], ["https://a.com/"]],
])("%o blocks the right requests", async (condition, inside, outside) => {
  const urls = [...inside, ...outside]
  const outcomes = await Promise.all(urls.map((url) => outcome(request(url), [rule(condition)])))
  // Filtering keeps the order, so the blocked addresses must be exactly the first list; a wrongly
  // blocked one shows up in the difference.
  expect(urls.filter((_, index) => outcomes[index] === "blocked")).toEqual(inside)
})

const all = { urlFilter: "*" }

test("a page itself is blocked only by a rule that names its kind", async () => {
  const page = request("https://a.com/", { type: "main_frame", initiator: "" })
  // Without `resourceTypes` a rule doesn't reach a `main_frame` request, even when its filter
  // matches every address.
  expect(await outcome(page, [rule(all)])).toBe("goes on")
  expect(await outcome(page, [rule({ ...all, resourceTypes: ["main_frame"] })])).toBe("blocked")
})

test("of an extension's rules the most important counts, and any extension may block", async () => {
  const script = request("http://a.com/x?utm=1&b=2")
  const to = (redirect: RequestRule["action"]["redirect"]) =>
    rule(all, { type: "redirect", ...(redirect ? { redirect } : {}) })
  // Both rules have priority 1, so the kind of action decides, and an allow goes before a block.
  // In the next line the block has priority 2 and wins.
  expect(await outcome(script, [rule(all), rule(all, { type: "allow" })])).toBe("goes on")
  expect(await outcome(script, [rule(all, {}, 2), rule(all, { type: "allow" })])).toBe("blocked")
  // The allow of priority 9 holds only within its own extension, so the second one's block of
  // priority 1 still counts.
  expect(await outcome(script, [rule(all, { type: "allow" }, 9)], [rule(all)])).toBe("blocked")
  // The redirect is found first, yet the later extension's block replaces it.
  expect(await outcome(script, [to({ url: "data:,1" })], [rule(all)])).toBe("blocked")
  expect(await outcome(script, [to({ transform: { queryTransform: { removeParams: ["utm"] } } })])).toBe(
    "http://a.com/x?b=2",
  )
  expect(await outcome(script, [rule(all, { type: "upgradeScheme" })])).toBe("https://a.com/x?utm=1&b=2")
  // The group captures "a", and the trailing ".*" takes in the rest of the address, so path and
  // query vanish from the result.
  const swap = rule(
    { regexFilter: "^http://(\\w+)\\.com/.*" },
    { type: "redirect", redirect: { regexSubstitution: "https://\\1.org/" } },
  )
  expect(await outcome(script, [swap])).toBe("https://a.org/")
})

test("what lets a document pass lets everything pass that the document asks for, in that extension", async () => {
  // Judging the page grants extension "0" an allowance of 5. The "ads" rule has priority 1 and
  // stays below it; the "worse" rule has 6 and still blocks.
  const open = rule({ ...all, resourceTypes: ["main_frame"] }, { type: "allowAllRequests" }, 5)
  const sets = new Map([["0", await setsOf(open, rule({ urlFilter: "ads" }), rule({ urlFilter: "worse" }, {}, 6))]])
  const { allowed } = judge(request("https://a.com/", { type: "main_frame" }), sets, new Map())
  // The allowances from judging the page are passed on here by hand, as `enforce.ts` does for the
  // requests of a document.
  const isBlocked = (url: string) => judge(request(url), sets, allowed).verdict !== undefined
  expect(["https://a.com/ads", "https://a.com/worse"].map(isBlocked)).toEqual([false, true])
})

// "Cookie" and "cookie" are the same header, so the removal decides and the later value is
// ignored. The `dnt` header is named by one rule only and takes its value.
test("the first rule that sets or removes a header decides", async () => {
  const headers = new Headers({ cookie: "a=1", dnt: "0" })
  changeHeaders(headers, [
    { header: "Cookie", operation: "remove" },
    { header: "cookie", operation: "set", value: "b=2" },
    { header: "DNT", operation: "set", value: "1" },
  ])
  expect([...headers]).toEqual([["dnt", "1"]])
})
