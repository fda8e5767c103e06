/*
 * Checks how sessionHooks answers the questions of a native session: which permissions are settled
 * without the profile, what the profile is asked for the rest, and what comes back when a handler
 * breaks. One empty native page, registered with a minimal record, stands behind every request.
 */
import type { Page, PermissionRequest, SessionHandlers } from "@ferrune/engine"
import type { NativePage } from "@ferrune/platform"
import { Effect } from "effect"
import { expect, test, vi } from "vitest"
import { pages } from "./natives.ts"
import { sessionHooks } from "./session-hooks.ts"

/**
 * Serves only as a key. Because it is registered below, pageOf finds the record and never touches
 * the members that this object lacks.
 */
const native = {} as NativePage
const page = { id: 1 } as Page
pages.register(page, native)

/**
 * Each test gives just the handlers that it expects to be called.
 */
const hooksOf = (handlers: Partial<SessionHandlers>) => sessionHooks(handlers as SessionHandlers, Effect.runPromise)
const request = (permission: string, details = {}) => ({
  page: native,
  permission,
  url: "https://site.example/",
  isMainFrame: true,
  mediaTypes: [],
  ...details,
})

test.each([
  ["fullscreen", {}, true, null],
  ["nfc", {}, false, null],
  ["midi", {}, false, null],
  ["media", {}, true, { permissions: [], link: null }],
  ["media", { mediaTypes: ["audio"] }, true, { permissions: ["Microphone"], link: null }],
  ["openExternal", { externalUrl: "file:///etc/passwd" }, false, null],
  [
    "openExternal",
    { externalUrl: "unheard-of:1" },
    true,
    { permissions: ["Apps"], link: { scheme: "unheard-of", app: null } },
  ],
])("a page that asks for %s %o gets %s, and the profile is asked %o", async (permission, details, answer, asked) => {
  // The profile always consents here, so a false answer in the table means that the request was
  // refused before reaching it.
  const requestPermission = vi.fn((_: PermissionRequest) => Effect.succeed(true))
  const hooks = hooksOf({ requestPermission })
  expect(await hooks.requestPermission?.(request(permission, details))).toBe(answer)
  const expected = { page, requestingUrl: "https://site.example/", mainFrame: true, ...asked }
  // A null in the last column demands that the handler was not called at all.
  expect(requestPermission.mock.calls).toEqual(asked ? [[expected]] : [])
})

test("a question that fails is answered safely", async () => {
  // A die is a defect and not a typed failure, so this also proves that defects are caught rather
  // than rejecting the promise.
  const hooks = hooksOf({ requestPermission: () => Effect.die("broken"), signIn: () => Effect.die("broken") })
  const signIn = {
    page: native,
    url: "",
    isProxy: true,
    realm: "",
    host: "proxy",
    port: 1,
    requestId: "1",
    method: "GET",
    type: "main_frame",
  }
  expect(await hooks.requestPermission?.(request("geolocation"))).toBe(false)
  expect(await hooks.signIn?.(signIn)).toBeUndefined()
})
