/*
 * Sends rules through compileRules, RuleIndex and judge together and looks at what becomes of a
 * request; only the last test calls changeHeaders by itself. The helpers fill in an ordinary
 * request and a blocking rule, so that each case names just what matters to it. outcome then turns
 * the verdict into a short text: "goes on", "blocked" or the new address.
 */
import { expect, test } from "vitest"
import { makeExpression } from "../expressions.ts"
import { compileRules } from "./compile.ts"
import { changeHeaders, type ExtensionRules, judge } from "./judge.ts"
import type { RequestRule, RuledRequest } from "./rule.ts"
import { RuleIndex } from "./rule-index.ts"
import { useExpressions } from "./rule-test.ts"

// Has to run before the tests: without it expressionFor returns undefined, and the cases with a
// regexFilter that should fit would fail.
useExpressions(makeExpression)

/**
 * A script that news.example.com asks for on page 1, unless more says otherwise. The host is taken
 * from the address, so the two agree by default, and a request to a.com counts as foreign.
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
 * What is given in action is laid over a block, so a test that passes only a condition gets a
 * blocking rule of priority 1.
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

const setsOf = async (...rules: ReadonlyArray<RequestRule>): Promise<ExtensionRules> => ({
  sets: new Map([["set", new RuleIndex(await compileRules(rules))]]),
  // closed.com plays the site where the extension may not change requests. As needsSites is false,
  // blocking would still work there, and only redirects and header changes fall away.
  mayChange: ({ host }) => host !== "closed.com",
  needsSites: false,
})

/**
 * Each list of rules becomes an extension of its own, named by its position, and judge goes
 * through them in that order.
 */
const outcome = async (
  asked: RuledRequest,
  ...extensions: ReadonlyArray<ReadonlyArray<RequestRule>>
): Promise<string> => {
  const sets = new Map<string, ExtensionRules>()
  for (const [number, rules] of extensions.entries()) sets.set(String(number), await setsOf(...rules))
  const { verdict } = judge(asked, sets, new Map())
  return verdict === undefined ? "goes on" : (verdict.redirect ?? "blocked")
}

// Each row has a condition, the addresses it must block and those it must let go. Most refused
// addresses are near misses: badads.net ends in ads.net but has no dot before it, and
// static.example.com shares its site with the asker, so it isn't third party. The expression that
// is a lone bracket can't be compiled, and must fit nothing instead of throwing.
test.each<[RequestRule["condition"], ReadonlyArray<string>, ReadonlyArray<string>]>([
  [
    { urlFilter: "||ads.net^" },
    ["https://ads.net/", "http://x.ads.net:80/a"],
    ["https://badads.net/", "https://a.com/ads.net/"],
  ],
  [{ urlFilter: "||ads.net/x" }, ["https://ads.net/xy"], ["https://ads.net/y"]],
  [
    { urlFilter: "||ads*/x|" },
    ["https://a.ads.net/x/x", "https://ads.ads.net/x"],
    ["https://bads.net/x", "https://a.com/.ads/x"],
  ],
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
    { regexFilter: "^.*\\/Ab?[[:alpha:]]+(x|y)\\.p{2}h{0}\\x41" },
    ["https://a.com/azy.ppA", "https://a.com/abzx.ppa"],
    ["https://a.com/az.ppa"],
  ],
  [{ regexFilter: "one|two" }, ["https://a.com/one", "https://a.com/two"], ["https://a.com/"]],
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
  // Keeps the order of urls, so one comparison finds both an address that was wrongly let go and
  // one that was wrongly blocked.
  expect(urls.filter((_, index) => outcomes[index] === "blocked")).toEqual(inside)
})

test("a very long address holds nobody up, however many rules it has something in common with", async () => {
  // All 3000 texts also stand in the address below, so that no rule can be dismissed for lacking
  // its banner text.
  const banners = Array.from({ length: 3000 }, (_, at) => `/banner-${at}`)
  const sets = new Map([["0", await setsOf(...banners.map((banner) => rule({ urlFilter: `${banner}*.gif|` })))]])
  const isBlocked = (end: string) => {
    const long = request(`https://a.com/${"x".repeat(1e6)}${banners.join("")}${end}`)
    return judge(long, sets, new Map()).verdict !== undefined
  }
  const start = performance.now()
  // The .png address is the hard one: no rule fits, so none may end the work early with a match.
  // Both judgements share the time limit, while compiling the rules is done before the clock
  // starts.
  expect([".gif", ".png"].map(isBlocked)).toEqual([true, false])
  expect(performance.now() - start).toBeLessThan(5000)
})

/**
 * Fits every address, which leaves the outcome to the other conditions, the action and the
 * priority.
 */
const all = { urlFilter: "*" }

test("a page itself is blocked only by a rule that names its kind", async () => {
  const page = request("https://a.com/", { type: "main_frame", initiator: "" })
  // applies leaves main_frame out when a rule names no types, although the filter fits.
  expect(await outcome(page, [rule(all)])).toBe("goes on")
  expect(await outcome(page, [rule({ ...all, resourceTypes: ["main_frame"] })])).toBe("blocked")
})

test("of an extension's rules the most important counts, and any extension may block", async () => {
  const script = request("http://a.com/x?utm=1&b=2")
  const to = (redirect: RequestRule["action"]["redirect"]) =>
    rule(all, { type: "redirect", ...(redirect ? { redirect } : {}) })
  // Both have priority 1, and ORDER puts allow before block. In the next line the block has
  // priority 2 and is reached first.
  expect(await outcome(script, [rule(all), rule(all, { type: "allow" })])).toBe("goes on")
  expect(await outcome(script, [rule(all, {}, 2), rule(all, { type: "allow" })])).toBe("blocked")
  // Even priority 9 counts only within its own extension, so the second one still blocks.
  expect(await outcome(script, [rule(all, { type: "allow" }, 9)], [rule(all)])).toBe("blocked")
  // The redirect is found first, but judge lets a later block take its place.
  expect(await outcome(script, [to({ url: "data:,1" })], [rule(all)])).toBe("blocked")
})

type Redirect = NonNullable<RequestRule["action"]["redirect"]>

// Each row has an address, what the rule does with it and the expected outcome. Where the result
// equals the request, destinationOf gives nothing and the request goes on. In the rows with
// queryTransform, both utm parameters vanish while b=%20 stays as written; b is replaced where it
// stands, c is added at the end, and e is dropped because it may only replace.
test.each<[string, Redirect | "upgrade", string]>([
  ["http://a.com/x", "upgrade", "https://a.com/x"],
  ["https://a.com/x", "upgrade", "goes on"],
  ["http://a.com/x", { url: "http://a.com/x" }, "goes on"],
  ["http://closed.com/x", { url: "https://a.com/" }, "goes on"],
  [
    "http://a.com/x?utm=1&b=%20&c&utm=2",
    { transform: { queryTransform: { removeParams: ["utm"] } } },
    "http://a.com/x?b=%20&c",
  ],
  [
    "http://a.com/x?b=2&d=4",
    {
      transform: {
        queryTransform: {
          addOrReplaceParams: [
            { key: "b", value: "a b" },
            { key: "c", value: "3" },
            { key: "e", value: "5", replaceOnly: true },
          ],
        },
      },
    },
    "http://a.com/x?b=a+b&d=4&c=3",
  ],
  [
    "http://a.com/x?y#z",
    { transform: { scheme: "https", host: "b.com", port: "81", path: "/q", query: "", fragment: "" } },
    "https://b.com:81/q",
  ],
  ["http://a.com/x", { regexSubstitution: "https://\\1.org/?\\0" }, "https://a.org/?http://a.com/x"],
])("a request for %s is sent on as %o says", async (url, redirect, expected) => {
  // Group 1 is the name before .com, and the match covers the whole address, so \0 in the last row
  // repeats all of it.
  const filter = { regexFilter: "^https?://(\\w+)\\.com/.*" }
  const action = redirect === "upgrade" ? { type: "upgradeScheme" as const } : { type: "redirect" as const, redirect }
  expect(await outcome(request(url), [rule(filter, action)])).toBe(expected)
})

test("a rule about the answer's headers waits for them", async () => {
  const sets = new Map([
    ["0", await setsOf(rule({ ...all, responseHeaders: [{ header: "Content-Type", values: ["*pdf*"] }] }))],
  ])
  // Called without a type it judges the request before there is an answer, when the rule can't
  // apply yet.
  const isBlocked = (type?: string) => {
    const answer = type === undefined ? {} : { answer: new Headers({ "content-type": type }) }
    return judge({ ...request("https://a.com/"), ...answer }, sets, new Map()).verdict !== undefined
  }
  expect([undefined, "text/html", "application/pdf; a"].map(isBlocked)).toEqual([false, false, true])
})

test("what lets a document pass lets everything pass that the document asks for, in that extension", async () => {
  // The grant has priority 5. The rule for ads has 1 and is overruled, while the one for worse has
  // 6 and still blocks.
  const open = rule({ ...all, resourceTypes: ["main_frame"] }, { type: "allowAllRequests" }, 5)
  const sets = new Map([["0", await setsOf(open, rule({ urlFilter: "ads" }), rule({ urlFilter: "worse" }, {}, 6))]])
  // The grants that come out of judging the document are handed in again for what it asks for;
  // with an empty map both addresses would be blocked.
  const { allowed } = judge(request("https://a.com/", { type: "main_frame" }), sets, new Map())
  const isBlocked = (url: string) => judge(request(url), sets, allowed).verdict !== undefined
  expect(["https://a.com/ads", "https://a.com/worse"].map(isBlocked)).toEqual([false, true])
})

test("what a more important rule did to a header stands", () => {
  const headers = new Headers({ cookie: "a=1", dnt: "0", accept: "a", vary: "v" })
  // The changes stand in order of importance, as judge sorts them. The first one decides for its
  // header: cookie stays removed, dnt stays 1, and accept, once added to, can no longer be set to
  // c.
  changeHeaders(headers, [
    { header: "Cookie", operation: "remove" },
    { header: "cookie", operation: "set", value: "b=2" },
    { header: "DNT", operation: "set", value: "1" },
    { header: "dnt", operation: "remove" },
    { header: "accept", operation: "append", value: "b" },
    { header: "accept", operation: "set", value: "c" },
  ])
  // Headers lists its entries sorted by name, whatever order they were given in.
  expect([...headers]).toEqual([
    ["accept", "a, b"],
    ["dnt", "1"],
    ["vary", "v"],
  ])
})
