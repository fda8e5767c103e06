import { expect, test } from "vitest"
import { type AgentSites, agentSitesIn, DEFAULT_SENSITIVE, sensitiveHost, sensitiveWithin, siteOf } from "./sites.ts"

const none: AgentSites = {}

test.each([
  ["https://www.paypal.com/pay", none, "www.paypal.com"],
  ["https://PayPal.com./", none, "paypal.com"],
  ["https://notpaypal.com/", none, undefined],
  ["view-source:View-Source:https://paypal.com/", none, "paypal.com"],
  ["blob:https://paypal.com/0f4b", none, "paypal.com"],
  ["https://my.smallbank-online.example/", none, "my.smallbank-online.example"],
  ["https://example.bank/", none, "example.bank"],
  ["https://example.com/bank", none, undefined],
  ["about:blank", none, undefined],
  ["paypal", none, undefined],
  ["https://mail.example.com/", { ask: [" *.Example.com "] }, "mail.example.com"],
  ["https://example.com/", { ask: ["*.example.com"] }, undefined],
  ["https://example.com/", { ask: ["example.com", ""] }, "example.com"],
  ["https://www.paypal.com/", { ask: ["paypal.com"], allow: ["paypal.com"] }, undefined],
  ["https://pay.example.com/", { ask: ["https://Example.com:8443/login"] }, "pay.example.com"],
  ["https://xn--mnchen-3ya.de/", { ask: ["münchen.de"] }, "xn--mnchen-3ya.de"],
  ["https://example.com/", "Unreadable", "example.com"],
  ["about:blank", "Unreadable", undefined],
] as const)("%s with %j: %s", (address, sites, expected) => {
  expect(sensitiveHost(address, sites)).toBe(expected)
})

test.each([
  ["live.com", none, ["login.live.com"]],
  ["paypal.com", none, ["paypal.com"]],
  ["example.com", { ask: ["*.example.com", "pay.example.com"], allow: ["pay.example.com"] }, ["*.example.com"]],
  ["example.org", none, []],
] as const)("what reaches all of %s with %j reaches %j", (host, sites, expected) => {
  expect(sensitiveWithin(host, sites)).toEqual(expected)
})

test.each([undefined, "{}", '{ "ask": ["example.com", ""], "allow": ["*.example.com"] }'])("a list reads: %s", (text) =>
  expect(agentSitesIn(text)).toEqual(JSON.parse(text ?? "{}")),
)

test.each([
  "",
  '{ "ask": ["example.com",] }',
  '{ "aks": ["example.com"] }',
  '{ "ask": "example.com" }',
  '{ "ask": ["my broker"] }',
  '{ "ask": ["*broker.com"] }',
])("a slip makes a list unreadable: %s", (text) => expect(agentSitesIn(text)).toBe("Unreadable"))

test.each([
  ["http://www.mybroker.com%2Flogin@127.0.0.1:80/pay", "http://127.0.0.1"],
  [
    `https://${"www.mybroker.com.".repeat(9)}evil.example:8443/`,
    `https://${"www.mybroker.com.".repeat(9)}evil.example:8443`,
  ],
  ["blob:https://example.com/0f4b", "https://example.com"],
  [`data:text/html,${"x".repeat(300)}`, `data:text/html,${"x".repeat(185)}…`],
])("a question tells the site of %s", (address, site) => expect(siteOf(address)).toBe(site))

test("an empty pattern names no site", () => {
  expect(sensitiveHost("https://example.com/", { ask: ["", " "] })).toBeUndefined()
  expect(new Set(DEFAULT_SENSITIVE).size).toBe(43)
})
