/*
 * Pins down how a policy is opened for one origin and one secret, comparing whole strings where a
 * single directive matters and separate directives where the general one is copied into many. The
 * rows cover a dropped 'none' in any case of letters, `frame-src` winning over `child-src`, no
 * nonce beside a working 'unsafe-inline', the first of two equal names, and several policies
 * parted by commas.
 */
import { expect, test } from "vitest"
import { openPolicy } from "./open-policy.ts"

test.each([
  ["img-src 'NONE'; frame-ancestors 'none'", "img-src https://x.test blob:; frame-ancestors 'none'"],
  [
    "child-src a.test; frame-src b.test; style-src c.test",
    "child-src a.test; frame-src b.test https://x.test; style-src c.test https://x.test 'nonce-secret'",
  ],
  ["style-src 'unsafe-inline'", "style-src 'unsafe-inline' https://x.test"],
  ["style-src 'unsafe-inline' 'nonce-own'", "style-src 'unsafe-inline' 'nonce-own' https://x.test 'nonce-secret'"],
  ["trusted-types own; trusted-types *", "trusted-types own secret"],
  ["upgrade-insecure-requests; , font-src", "upgrade-insecure-requests, font-src https://x.test"],
])("%s lets pass what is added, and nothing else: %s", (policy, opened) => {
  expect(openPolicy(policy, "https://x.test", "secret")).toBe(opened)
})

// The general directive itself must stay unchanged, or kinds that nobody opened would be loosened
// with it.
test("what only the general directive forbids gets one of its own", () => {
  const kinds = openPolicy("default-src 'self'", "https://x.test", "secret").split("; ")
  expect(kinds).toContain("default-src 'self'")
  expect(kinds).toContain("img-src 'self' https://x.test blob:")
  expect(kinds).toContain("style-src 'self' https://x.test 'nonce-secret'")
})
