import { Option } from "effect"
import { expect, test } from "vitest"
import {
  type AgentSites,
  agentSitesIn,
  DEFAULT_SENSITIVE,
  sensitiveHost,
  sensitiveWithin,
  shownAddress,
} from "./sites.ts"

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
  ["https://bank.example/", { allow: ["bank.example/help"] }, "bank.example"],
  ["https://www.paypal.com/", { ask: ["paypal.com"], allow: ["paypal.com"] }, undefined],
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

test.each([
  ["{}", {}],
  ['{ "ask": ["example.com", ""], "aks": 1 }', { ask: ["example.com", ""] }],
  ["", undefined],
  ['{ "ask": ["example.com",] }', undefined],
  ['{ "ask": "example.com" }', undefined],
])("the list %s reads as %j", (text, sites) => expect(Option.getOrUndefined(agentSitesIn(text))).toEqual(sites))

const long = `https://${"www.mybroker.com.".repeat(13)}evil.example:8443/`
test.each([
  ["http://www.mybroker.com%2Flogin:secret@127.0.0.1:80/pay?now", "http://127.0.0.1/pay?now"],
  [`${long}pay`, `${long}…`],
  [`data:text/html,${"x".repeat(300)}`, `data:text/html,${"x".repeat(185)}…`],
])("a question tells %s as %s", (address, shown) => expect(shownAddress(address)).toBe(shown))

test("an empty pattern names no site", () => {
  expect(sensitiveHost("https://example.com/", { ask: ["", " "] })).toBeUndefined()
  expect(new Set(DEFAULT_SENSITIVE).size).toBe(43)
})
