/*
 * Checks whom `makeAskers` names for a request, as frames are led to addresses and documents
 * arrive in them. The order of steps matters: the first question under a document's id fixes the
 * answer for that id and empties what had come into its frame, so a test that asks also changes
 * what later questions find.
 */
import { expect, test } from "vitest"
import { makeAskers } from "./askers.ts"
import type { RequestEvent } from "./request-event.ts"

/**
 * A parent of -1 means that no frame is around this one. Without a lifecycle the document counts
 * as active.
 */
const event = (
  type: string,
  frameId: number,
  documentId?: string,
  parent: readonly [number, string?] = [-1],
  url = "",
) =>
  ({
    frameId,
    documentId,
    parentFrameId: parent[0],
    parentDocumentId: parent[1],
    request: { type, url },
  }) as RequestEvent

const pageOf = (url: string) => {
  const askers = makeAskers(url)
  const hostIn = (address: string) => new URL(address).hostname
  const lead = (frame: number, to: string) =>
    askers.expect(event(frame === 0 ? "main-frame" : "sub-frame", frame, undefined, undefined, to))
  return {
    ...askers,
    lead,
    /** Leads a frame within the page there, and it arrives. */
    showIn: (frame: number, url: string) => {
      lead(frame, url)
      askers.arrive(url, false)
    },
    /** The likeliest, then whoever else it may be. */
    asks: (...of: [frame: number, document?: string, parent?: readonly [number, string?]]) => {
      // An image is asked for by the frame's own document, whereas a `sub-frame` request would be
      // put down to the one around it.
      const { host, doubts } = askers.of(event("image", ...of))
      return [host, ...doubts.map(hostIn)].join(" ")
    },
  }
}

test("what asks is the document that a frame shows, or the one around a frame that has loaded none", () => {
  const page = pageOf("https://first.test/")
  expect(page.asks(0, "first")).toBe("first.test")
  page.lead(0, "https://second.test/")
  expect(page.asks(0, "first")).toBe("first.test")
  page.arrive("https://second.test/", true)
  expect(page.of(event("sub-frame", 5, undefined, [0, "second"])).host).toBe("second.test")
  page.lead(5, "https://framed.test/")
  page.arrive("https://framed.test/#part", false)
  expect(page.asks(5, "framed", [0, "second"])).toBe("framed.test")
  page.arrive("about:srcdoc", false)
  // Frame 6 was never led anywhere, so its document is taken for one written by the document
  // around it.
  expect(page.asks(6, "written", [5, "framed"])).toBe("framed.test")
  // `first` is still found among the documents of the page before.
  expect(["first", "second"].map((document) => page.asks(0, document))).toEqual(["first.test", "second.test"])
})

test("a page that leads elsewhere as the first thing it does, and stays, still asks for itself", () => {
  const page = pageOf("https://first.test/")
  page.arrive("about:blank", true)
  page.arrive("https://first.test/", true)
  page.lead(0, "https://trusted.test/")
  // What has come into the top frame outweighs where it is led next.
  expect(page.asks(0, "first")).toBe("first.test")
  page.lead(0, "https://quiet.test/")
  page.arrive("https://quiet.test/#part", true)
  page.lead(0, "https://trusted.test/")
  expect(page.asks(0, "quiet")).toBe("quiet.test")
  // Only the fragment differs, so the page keeps its documents and the pending lead to
  // `trusted.test`.
  page.arrive("https://quiet.test/#other", true)
  page.arrive("https://trusted.test/", true)
  expect(page.asks(0, "trusted")).toBe("trusted.test")
})

const EVIL = "https://evil.test/"
const BANK = "https://bank.test/"

test.each<[string, (page: ReturnType<typeof pageOf>) => string, string]>([
  [
    "a page from its service worker, which no request brings",
    (page) => {
      page.arrive(BANK, true)
      return page.asks(0, "bank")
    },
    "bank.test",
  ],
  [
    "a frame from one",
    (page) => {
      page.showIn(5, `${EVIL}advert`)
      page.asks(5, "advert", [0, "evil"])
      page.arrive(BANK, false)
      // Nothing led a frame to the bank, so it may have come into any. The surrounding page is
      // likelier, and the bank remains a doubt.
      return page.asks(5, "bank", [0, "evil"])
    },
    "evil.test bank.test",
  ],
  [
    "a frame that is led to an address which never answers",
    (page) => {
      page.showIn(5, BANK)
      page.lead(5, `${EVIL}never`)
      return page.asks(5, "bank", [0, "evil"])
    },
    "bank.test",
  ],
  [
    "one that is led to an address which only another frame shows",
    (page) => {
      page.showIn(5, BANK)
      page.lead(5, `${EVIL}never`)
      page.arrive(`${EVIL}never`, false)
      // The arrival doesn't tell its frame, so it counts for frame 5 as well, as the newest after
      // the bank.
      return page.asks(5, "bank", [0, "evil"])
    },
    "evil.test bank.test",
  ],
  [
    "a frame in a quiet frame of its own",
    (page) => {
      page.showIn(5, BANK)
      page.asks(5, "bank", [0, "evil"])
      // Nothing is known around frame 6, so it may be anybody in the page, with the top document
      // likeliest. Frame 7 inherits both the host and the doubt.
      return page.asks(7, "inner", [6, "quiet"])
    },
    "evil.test bank.test",
  ],
])("no document passes for another's: %s", (_, askIn, expected) => {
  const page = pageOf(EVIL)
  // Recognizes the top document first, so that each case starts with its id known.
  page.asks(0, "evil")
  expect(askIn(page)).toBe(expected)
})
