import { describe, expect, test } from "vitest"
import { clientPath, httpsOrigin, otherEnvironmentUrl } from "./addresses.ts"

const sites = { production: "https://quai.example", staging: "https://test.quai.example" }
const scope = "1111111111111111111111"
const management = "http://127.0.0.1:4000"

test.each([
  [" Quai.example ", "https://quai.example"],
  ["https://quai.example:8443/", "https://quai.example:8443"],
  ["http://quai.example", ""],
  ["quai.example/menu", ""],
  ["quai", ""],
  ["me@quai.example", ""],
  ["quai.example?x", ""],
])("the typed domain %j is the origin %j", (typed, origin) => {
  expect(httpsOrigin(typed)).toBe(origin)
})

test("the other site shows the same path, without what the address carries besides", () => {
  expect(otherEnvironmentUrl("https://quai.example/menu?id=1#soir", sites)).toBe("https://test.quai.example/menu")
  expect(otherEnvironmentUrl("https://test.quai.example/", sites)).toBe("https://quai.example/")
  expect(otherEnvironmentUrl("https://other.example/", sites)).toBe("")
  expect(otherEnvironmentUrl("https://quai.example/", { ...sites, staging: sites.production })).toBe("")
})

describe("a client's page is remembered", () => {
  test.each([
    ["https://quai.example/menu?table=4", "https://quai.example/menu"],
    ["https://test.quai.example/", "https://test.quai.example/"],
    ["HTTPS://Quai.example:443/menu", "https://quai.example/menu"],
    [`${management}/manage/s/${scope}/crm`, `${management}/manage/s/${scope}/crm`],
  ])("%s", (address, path) => expect(clientPath(address, scope, sites, management)).toBe(path))

  test.each([
    "http://quai.example/menu",
    "https://other.example/menu",
    "https://quai.example/Login",
    "https://quai.example/wp-login.php",
    `https://quai.example/${"a1".repeat(20)}`,
    "https://quai.example/caf%C3%A9",
    "https://me:secret@quai.example/",
    `https://quai.example/${"long/".repeat(120)}`,
    `${management}/manage/s/${"2".repeat(22)}/crm`,
    `${management}/manage/sites`,
  ])("but not %s", (address) => expect(clientPath(address, scope, sites, management)).toBe(""))
})
