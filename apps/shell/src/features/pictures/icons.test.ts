/*
 * Checks which icons get an address of their own, which share one or keep theirs, and which are
 * dropped once a limit is passed.
 */
import type { Session } from "@ferrune/engine"
import { expect, it } from "vitest"
import { makeIcons } from "./icons.ts"

/**
 * The key equals the session's profile, because dropping an icon looks it up by that profile.
 */
const ownerOf = (key: string) => ({ key, value: { profile: key } as unknown as Session })
const icon = (name: string) => `https://a.test/${name}.png`

it("gives each profile's icon an address of its own, from which its session fetches", () => {
  const icons = makeIcons()
  const [work, home] = [ownerOf("work"), ownerOf("home")]
  const url = icons.url(icon("a"), work)
  expect(url).toMatch(/^vesk-icon:\/\/[0-9a-f]{20}$/)
  expect(icons.url(icon("a"), home)).not.toBe(url)
  expect(icons.source(`${url}/`)).toEqual({ src: icon("a"), owner: work.value })
  const [evil, bank] = ["https://evil.test/", "https://a.test/"]
  // Both pages get the same address, whose source keeps the page that asked first.
  expect([evil, bank].map((page) => icons.source(icons.url(icon("pay"), work, page))?.page)).toEqual([evil, evil])
  const data = "data:image/png;base64,AA=="
  expect(icons.url(data, work)).toBe(icons.url(data, home))
  expect(icons.source(icons.url(data))?.owner).toBeUndefined()
  expect(icons.url("chrome-extension://abcd/icon.png", work)).toBe("chrome-extension://abcd/icon.png")
})

it("forgets the oldest icons beyond its limits, but none that is shown", () => {
  const icons = makeIcons({ icons: 2 })
  const urls = ["a", "b", "c"].map((name) => icons.url(icon(name), ownerOf("work")))
  const known = () => urls.map((url) => icons.source(url) !== undefined)
  icons.settle()
  expect(known()).toEqual([true, true, true])
  // Marks a as used in the new round. Now b and c are older, and dropping b alone brings the count
  // back to two.
  icons.url(icon("a"), ownerOf("work"))
  icons.settle()
  expect(known()).toEqual([true, false, true])
  expect(icons.url(icon("b"), ownerOf("work"))).toBe(urls[1])

  const narrow = makeIcons({ chars: 100 })
  // 96 characters fit into 100; the 26 added below make 122, so the older one goes.
  const long = narrow.url(`data:,${"x".repeat(90)}`)
  narrow.settle()
  narrow.url(`data:,${"y".repeat(20)}`)
  narrow.settle()
  expect(narrow.source(long)).toBeUndefined()
})
