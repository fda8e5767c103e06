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
