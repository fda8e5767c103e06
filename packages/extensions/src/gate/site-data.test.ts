/*
 * Runs the cookie functions of extensions against a jar in memory, with the real `handData`
 * between them. The extension reaches only the www host while the cookie belongs to the parent
 * domain, so asking by address and listing must give different answers.
 */
import type { NativeCookie, NativeSession } from "@ferrune/platform"
import { expect, test } from "vitest"
import type { Caller } from "../api/api.ts"
import { COOKIES_API } from "../api/cookies.ts"
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import { handData } from "./site-data.ts"

const URL = "https://www.example.test/"

const login: NativeCookie = {
  url: "https://example.test/",
  domain: ".example.test",
  name: "login",
  value: "me",
  path: "/",
  secure: true,
  httpOnly: true,
  sameSite: "lax",
}

test("an extension has the cookies that its site shares with others, and no list of them", async () => {
  let jar: ReadonlyArray<NativeCookie> = [login]
  const session = {
    cookies: async () => jar,
    setCookie: async (cookie: NativeCookie) => {
      const others = jar.filter(({ name }) => name !== cookie.name)
      // An expiry of 1 stands for removal here, and nothing else takes a cookie out of the jar.
      // Whatever is kept gets the parent site's address, which the extension doesn't reach.
      jar =
        cookie.expirationDate === 1
          ? others
          : [...others, { ...cookie, url: login.url, ...(cookie.domain && { domain: cookie.domain }) }]
    },
  } as Partial<NativeSession> as NativeSession
  const extension = { reaches: (url: string) => url.startsWith(URL) } as Partial<LoadedExtension> as LoadedExtension
  const caller = { data: handData(session, extension) } as Partial<Caller> as Caller
  const call = async (name: keyof typeof COOKIES_API, details: object) =>
    COOKIES_API[name]?.(caller, ...([details] as Array<never>))

  expect(await call("cookies.get", { url: URL, name: "login" })).toMatchObject({ value: "me", domain: ".example.test" })
  expect(await call("cookies.getAll", {})).toEqual([])
  expect(await call("cookies.set", { url: URL, name: "seen", value: "1", domain: "example.test" })).toMatchObject({
    value: "1",
  })
  for (const name of ["login", "seen"]) await call("cookies.remove", { url: URL, name })
  expect(jar).toEqual([])
  // The jar is empty by now, so the refusal has to come from the address alone.
  await expect(call("cookies.get", { url: "https://example.test/", name: "login" })).rejects.toThrow(
    "No host permissions",
  )
})
