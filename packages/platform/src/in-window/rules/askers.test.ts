import { expect, test } from "vitest"
import { makeAskers } from "./askers.ts"
import type { RequestEvent } from "./request-event.ts"

const asker = (url: string) => ({ url, host: new URL(url).hostname, allowed: new Map() })

const event = (type: string, frameId: number, documentId: string, parent: readonly [number, string] = [-1, ""]) =>
  ({ frameId, documentId, parentFrameId: parent[0], parentDocumentId: parent[1], request: { type } }) as RequestEvent

test("what asks is the document that a frame shows, or the one around a frame that has loaded none", () => {
  const askers = makeAskers(asker("https://first.test/"))
  const asks = (...of: Parameters<typeof event>) => askers.of(event(...of)).host
  expect(asks("image", 0, "first")).toBe("first.test")
  askers.expect(event("main-frame", 0, "first"), asker("https://second.test/"))
  expect(asks("image", 0, "first")).toBe("first.test")
  expect(asks("sub-frame", 5, "", [0, "second"])).toBe("second.test")
  askers.expect(event("sub-frame", 5, "", [0, "second"]), asker("https://framed.test/"))
  expect(asks("image", 5, "framed", [0, "second"])).toBe("framed.test")
  expect(asks("image", 6, "written", [5, "framed"])).toBe("framed.test")
  expect(asks("image", 7, "written", [6, "written"])).toBe("second.test")
})

test("a page that leads elsewhere as the first thing it does, and stays, still asks for itself", () => {
  const askers = makeAskers(asker("https://first.test/"))
  const asks = (document: string) => askers.of(event("image", 0, document)).host
  askers.arrive("about:blank")
  askers.arrive("https://first.test/")
  askers.expect(event("main-frame", 0, ""), asker("https://trusted.test/"))
  expect(asks("first")).toBe("first.test")
  askers.expect(event("main-frame", 0, ""), asker("https://quiet.test/"))
  askers.arrive("https://quiet.test/#part")
  askers.expect(event("main-frame", 0, ""), asker("https://trusted.test/"))
  expect(["first", "quiet", "first", "quiet"].map(asks)).toEqual(Array(4).fill("quiet.test"))
  askers.arrive("https://quiet.test/#other")
  expect(asks("quiet")).toBe("quiet.test")
  askers.arrive("https://trusted.test/")
  expect(asks("trusted")).toBe("trusted.test")
})
