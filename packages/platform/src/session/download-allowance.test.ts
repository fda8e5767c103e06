/*
 * Runs the allowance against a page made of plain emitters and a small tree of frames. Clicks and
 * navigations are emitted as events, then a frame tries for more files than any row allows, and
 * the tests compare how many it got. Each call of open starts afresh, so no count carries over.
 */
import { expect, test } from "vitest"
import { Emitter } from "../emitter.ts"
import type { PageFrame } from "../page/frames/frame-tree.ts"
import type { NativePage } from "../page/page.ts"
import type { Pages } from "../page/pages.ts"
import { DownloadAllowance } from "./download-allowance.ts"

const ADDRESSES = {
  main: "https://shop.test/",
  own: "https://shop.test/inner",
  hidden: "",
  advert: "https://advert.test/",
  /** The advert shows a document of the shop, and leads it to files of its own. */
  bait: "https://shop.test/bait",
}
type Name = keyof typeof ADDRESSES
const PARENTS: Partial<Record<Name, Name>> = { own: "main", hidden: "main", advert: "main", bait: "advert" }

const open = () => {
  const frames = new Map<string, { id: string; parentId: string | undefined; url: string }>()
  for (const [id, url] of Object.entries(ADDRESSES)) frames.set(id, { id, url, parentId: PARENTS[id as Name] })
  const navigation = { isTaken: false }
  // The allowance keeps its counts by page and frame object, so the same objects must serve
  // throughout.
  const page = Object.assign(new Emitter(), {
    navigation,
    frame: { tree: Object.assign(frames, { main: frames.get("main") }) },
  }) as unknown as NativePage
  const pages = new Emitter() as unknown as Pages
  const allowance = new DownloadAllowance(pages)
  // Only now does the allowance listen to the page and give it a count; before this, mayBegin
  // refuses everything.
  pages.emit("framed", { page } as never)
  const frame = (name: Name) => frames.get(name) as unknown as PageFrame
  return {
    click: (name: Name) => page.emit("message", { frame: frame(name), channel: "acted", payload: true }),
    start: (isTaken: boolean) => {
      Object.assign(navigation, { isTaken })
      page.emit("event", { _tag: "StartedNavigation", mainFrame: true, sameDocument: false })
    },
    // Changes the address in place: the click stays recorded for this frame, but its site no
    // longer matches.
    lead: (name: Name, url: string) => Object.assign(frame(name), { url }),
    /** How many of sixty files the frame gets. */
    take: (name: Name) =>
      Array.from({ length: 60 }, () => allowance.mayBegin(page) && allowance.take(page, frame(name))).filter(Boolean)
        .length,
  }
}

test("what was clicked saves fifty files, also through frames that are its own, and all else one", () => {
  // The bait has the shop's origin but the advert as parent, so it speaks for itself and gets only
  // the free file.
  for (const [clicked, taker, files] of [
    [undefined, "main", 1],
    ["main", "main", 50],
    ["main", "own", 50],
    ["main", "hidden", 50],
    ["own", "main", 50],
    ["main", "advert", 1],
    ["main", "bait", 1],
    ["advert", "advert", 50],
    ["advert", "main", 1],
  ] as const) {
    const { click, take } = open()
    if (clicked) click(clicked)
    // The second take gets nothing, since the first one's sixty attempts have used up the fifty
    // that mayBegin lets pass.
    expect([clicked, taker, take(taker), take(taker)]).toEqual([clicked, taker, files, 0])
  }
})

test("only the user's next step brings more: a click, or leading the page somewhere himself", () => {
  const { click, lead, start, take } = open()
  click("main")
  lead("main", "https://elsewhere.test/")
  start(false)
  // The page went elsewhere by itself, so the click no longer counts and main takes the one free
  // file.
  expect([take("main"), take("advert")]).toEqual([1, 0])
  start(true)
  expect(take("main")).toBe(1)
  click("main")
  expect(take("main")).toBe(50)
})
