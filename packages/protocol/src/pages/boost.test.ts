import { expect, test } from "vitest"
import { BoostId } from "../identifiers.ts"
import { boostFor, boostJsOf, changedBoost, emptyBoost } from "./boost.ts"
import { boostHostOf, isBoostableHost, SHARED_SUFFIXES } from "./boost-host.ts"

const boost = (host: string) => emptyBoost(BoostId.make(host), host)

test.each([
  ["https://me:secret@Shop.Example.org:8443/a?b#c", "shop.example.org"],
  ["http://www.example.org", "example.org"],
  ["https://example.org./", "example.org"],
  ["http://[::1]:80/", "[::1]"],
  ["file:///home/me", null],
  ["data:text/plain,https://example.org", null],
  ["http://", null],
])("the site of %s is %s", (address, host) => {
  expect(boostHostOf(address)).toBe(host)
})

test("the narrowest boost that covers an address applies", () => {
  const boosts = [boost("example.org"), boost("docs.example.org")]
  const hostFor = (address: string) => boostFor(boosts, address)?.host
  expect(hostFor("https://docs.example.org/a")).toBe("docs.example.org")
  expect(hostFor("https://blog.example.org/a")).toBe("example.org")
  expect(hostFor("https://notexample.org/")).toBeUndefined()
  expect(hostFor("https://org/")).toBeUndefined()
})

test("only single sites can be boosted", () => {
  const refused = [...SHARED_SUFFIXES, "CO.UK", "org", "my_site.example", ""]
  const accepted = [...SHARED_SUFFIXES.map((suffix) => `site.${suffix}`), "localhost", "127.0.0.1", "[::1]"]
  expect(refused.filter(isBoostableHost)).toEqual([])
  expect(accepted.filter((host) => !isBoostableHost(host))).toEqual([])
})

test("a change keeps the boost's other fields, and a disabled boost runs no script", () => {
  const scripted = changedBoost(boost("example.org"), { js: " run() " })
  expect(scripted).toEqual({ ...boost("example.org"), js: " run() " })
  expect(boostJsOf(scripted)).toBe("run()")
  expect(boostJsOf(changedBoost(scripted, { enabled: false }))).toBe("")
})
