/*
 * Checks the path of a permission request: which site permissions it asks for, which origin it
 * belongs to, and what the stored decisions say about it. The decisions are plain lists passed
 * from call to call, so each test builds its own and nothing is shared but the origin `A`.
 */
import { expect, it } from "vitest"
import { appNameOf, askedFor } from "../../engine/asked-permissions.ts"
import {
  decisionsReadable,
  decodeDecisions,
  originOf,
  verdictFor,
  withAnswer,
  withSetting,
} from "./site-permissions.ts"

const A = "https://a.test"

// Each row holds the arguments of `askedFor` and the outcome expected: a list of permissions where
// the user's decision counts, or a bare tag where the outcome is settled without it.
it.each<[string, Parameters<typeof askedFor>, unknown]>([
  ["both devices, the camera first", ["media", { mediaTypes: ["audio", "video"] }], ["Camera", "Microphone"]],
  ["a microphone", ["media", { mediaTypes: ["audio"] }], ["Microphone"]],
  ["the place", ["geolocation"], ["Location"]],
  ["a mail application", ["openExternal", { externalUrl: "mailto:a@b.test" }], ["Apps"]],
  ["no application for a web address", ["openExternal", { externalUrl: "HTTPS://a.test/" }], "Refused"],
  ["no application for an address of our own", ["openExternal", { externalUrl: "vesk-icon://a/" }], "Refused"],
  ["no application that installs others", ["openExternal", { externalUrl: "ms-appinstaller:?source=x" }], "Refused"],
  ["no application for what is no address", ["openExternal", { externalUrl: "nowhere" }], "Refused"],
  ["the clipboard for an extension", ["clipboard-read", { extensionPermissions: ["clipboardRead"] }], "Granted"],
  ["media of no kind", ["media"], []],
  ["no clipboard for a page", ["clipboard-read"], "Refused"],
  ["the whole screen", ["fullscreen"], "Granted"],
  ["nothing that isn't known", ["midi"], "Refused"],
])("asks for %s", (_, [permission, details], expected) => {
  const asked = askedFor(permission, details)
  // Only the "Site" result has permissions, so the other results are compared by their tag.
  expect(asked._tag === "Site" ? asked.permissions : asked._tag).toEqual(expected)
})

// The port 443 disappears because it is the default for https, while 8443 stays part of the
// origin.
it.each([
  ["https://a.test:8443/x?y", "https://a.test:8443"],
  ["https://a.test:443/", A],
  ["chrome-extension://abcd/page.html", "chrome-extension://abcd"],
  ["about:blank", null],
  ["file:///etc/hosts", null],
  ["data:text/html,x", null],
  ["nowhere", null],
])("gives %s the origin %s", (url, origin) => expect(originOf(url)).toBe(origin))

it("names an application as people know it", () => {
  expect([" Editor.app ", "Notes.EXE", ".exe", "Mail"].map(appNameOf)).toEqual(["Editor", "Notes", null, "Mail"])
})

it("allows a request as a whole, and blocks it for any part", () => {
  const camera = withSetting([], A, "Camera", "Allow")
  const both = ["Camera", "Microphone"] as const
  expect(verdictFor(camera, A, both)).toBe("Ask")
  // The camera is allowed by a stored decision and the microphone by the grant for now; together
  // they cover the request.
  expect(verdictFor(camera, A, both, (permission) => permission === "Microphone")).toBe("Allow")
  // The stored block wins although the callback grants everything.
  expect(verdictFor(withSetting(camera, A, "Microphone", "Block"), A, both, () => true)).toBe("Block")
  expect(verdictFor(camera, "https://b.test", ["Camera"])).toBe("Ask")
})

it("keeps one decision for each site and permission, and none for Ask", () => {
  // Starts with "Apps" blocked. The answer appends "Camera", then takes out the old "Apps" and
  // appends it anew as allowed, which gives the order expected below.
  const decisions = withAnswer(withSetting([], A, "Apps", "Block"), A, ["Camera", "Apps"], "Allow")
  expect(decisions.map(({ permission, setting }) => [permission, setting])).toEqual([
    ["Camera", "Allow"],
    ["Apps", "Allow"],
  ])
  // Going back to "Ask" removes the camera's decision, so only the second one is left.
  expect(withSetting(decisions, A, "Camera", "Ask")).toEqual(decisions.slice(1))
})

it("reads the decisions that a damaged file still holds", () => {
  // The second entry lacks its permission, so it is dropped and the first survives.
  const text = JSON.stringify([
    { origin: A, permission: "Camera", setting: "Allow" },
    { origin: A, setting: "Ask" },
  ])
  expect([decisionsReadable(text), decodeDecisions(text).length]).toEqual(["Partial", 1])
})
