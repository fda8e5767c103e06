import { expect, test } from "vitest"
import { type AgentSites, DEFAULT_SENSITIVE, sensitiveHost, sensitiveWithin } from "./sites.ts"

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

test("an empty pattern names no site", () => {
  expect(sensitiveHost("https://example.com/", { ask: ["", " "] })).toBeUndefined()
  expect(new Set(DEFAULT_SENSITIVE).size).toBe(43)
})
