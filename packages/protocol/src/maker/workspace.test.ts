/*
 * Tests what the workspace and agency schemas refuse, how a scope is read from an address, and how
 * links are moved into a workspace. A made-up origin and scope are shared by the tests and passed
 * in explicitly, so the results don't depend on the management origin set for the process.
 */
import { Schema } from "effect"
import { expect, test } from "vitest"
import { AgencyRequest, RadedPreferences } from "./agency.ts"
import { AppIconId } from "./ferrune-apps.ts"
import { makerAddresses } from "./maker-addresses.ts"
import { quarnPilot } from "./quarn.ts"
import { scopedLink } from "./scoped-link.ts"
import { scopeFromTab, WorkspaceRequest } from "./workspace.ts"

const origin = "https://manage.example"
/**
 * Has exactly the 22 Base58 characters that the pattern asks for; a shorter or longer one would
 * fail the tests below.
 */
const scope = "3yQ8mXw2ZbCdEfGhJkLmNp"

test("a workspace request outside its limits is refused", () => {
  const request = { id: "1", profile: "default", scope, op: "Ask", text: "?", image: "data:image/png;base64,iVBO==" }
  const accepts = Schema.is(WorkspaceRequest)
  // An empty scope is valid too, for a request outside a workspace.
  expect([accepts(request), accepts({ ...request, scope: "" })]).toEqual([true, true])
  // Each entry spoils one field of the valid request: 21 characters, the letter O, which Base58
  // lacks, a trailing line break, a GIF, a picture that exceeds the limit through its prefix, an
  // unlisted operation and an id of 65 characters.
  const refused = [
    { scope: scope.slice(1) },
    { scope: `O${scope.slice(1)}` },
    { scope: `${scope}\n` },
    { image: "data:image/gif;base64,iVBO" },
    { image: `data:image/png;base64,${"A".repeat(1_398_200)}` },
    { op: "Delete" },
    { id: "x".repeat(65) },
  ]
  // Filtering for what is accepted makes a failure show the very entry that slipped through.
  expect(refused.filter((over) => accepts({ ...request, ...over }))).toEqual([])
})

test("an agency request and the home preferences keep to their limits", () => {
  const request = { id: "1", profile: "default", tab: "1", scope: "", op: "Reader" }
  const accepts = Schema.is(AgencyRequest)
  expect([{}, { op: "Run" }, { id: "x".repeat(201) }].map((over) => accepts({ ...request, ...over }))).toEqual([
    true,
    false,
    false,
  ])
  // Without its first icon the list has eight of the nine, the largest number that may be hidden.
  const preferences = { density: "normal", hidden: AppIconId.literals.slice(1), widgets: ["work"], library: [] }
  expect(Schema.is(RadedPreferences)(preferences)).toBe(true)
  expect(Schema.is(RadedPreferences)({ ...preferences, hidden: AppIconId.literals })).toBe(false)
})

test("the scope is read from management pages alone", () => {
  const page = `${origin}/manage/s/${scope}`
  expect([page, `${page}/crm`, `${page}?a=1`, `${page}#a`].map((url) => scopeFromTab(url, origin))).toEqual(
    Array(4).fill(scope),
  )
  // A 23rd character, another host and a host that merely begins with the origin's text give no
  // scope.
  const others = [`${page}x`, `https://other.example/manage/s/${scope}`, `${origin}.evil.example/manage/s/${scope}`]
  expect(others.map((url) => scopeFromTab(url, origin))).toEqual(["", "", ""])
  // With an empty origin the prefix would be a bare path, which this address does match; it must
  // still give nothing.
  expect(scopeFromTab(`/manage/s/${scope}`, "")).toBe("")
})

test("the maker's links are opened inside the workspace, all others as they are", () => {
  const maker = { ...makerAddresses, manageOrigin: origin, catalogue: "https://catalogue.example/" }
  const signOn = `${origin}/api/manage/designer-sso?`
  // Unscoped pages gain the scope, while pages already in a workspace, the login page and
  // "/managers" keep their path. The sign-on address gets a parameter instead.
  const links = {
    "/manage": `/manage/s/${scope}`,
    "/manage/crm/tasks?a=1": `/manage/s/${scope}/crm/tasks?a=1`,
    "/manage/sites": `/manage/s/${scope}/sites`,
    "/manage/s/other/crm": "/manage/s/other/crm",
    "/manage/login?next=/": "/manage/login?next=/",
    "/managers": "/managers",
    "/api/manage/designer-sso?app=seo": `/api/manage/designer-sso?app=seo&mngScope=${scope}`,
  }
  for (const [from, to] of Object.entries(links)) expect(scopedLink(origin + from, scope, maker)).toBe(origin + to)
  // The start address is first turned into its sign-on link, and the scope is then appended to
  // that.
  expect(scopedLink(maker.catalogue, scope, maker)).toBe(`${signOn}app=catalogue&next=/compte&mngScope=${scope}`)
  expect(scopedLink("https://example.com/manage", scope, maker)).toBe("https://example.com/manage")
  // A scope that doesn't fit the pattern leaves the link untouched.
  expect(scopedLink(`${origin}/manage`, "short", maker)).toBe(`${origin}/manage`)
})

test("a pilot is found by its exact address", () => {
  expect(quarnPilot("ferrune-quarn://tools/")?.id).toBe("tools")
  expect(quarnPilot("ferrune-quarn://tools")).toBeUndefined()
})
