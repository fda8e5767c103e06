/*
 * Exercises boosts, the changes to a site's looks and behaviour that a user makes, in a real
 * browser against a local server whose pages allow almost nothing. A test opens a page, creates a
 * boost for the active site, changes it through messages and then polls the page or a screenshot
 * until the effect shows. The tests share one browser, one folder and one site, so most of them
 * delete their boost at the end; the one that removes elements leaves its own. The last test saves
 * a mod from the gallery instead and reads the list it adds to a page.
 */
import { readFileSync } from "node:fs"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { join } from "node:path"
import { type Boost, type BoostChange, CONTENT_INSET } from "@ferrune/protocol"
import sharp from "sharp"
import { expect, test, vi } from "vitest"
import { galleryManifestFor } from "../apps/ui/src/mods/gallery/index.ts"
import { DrivenBrowser, freshFolder } from "./driver.ts"
import { PATIENCE } from "./patience.ts"
import { share } from "./share.ts"
import { userOf } from "./user.ts"

/** Nothing may load or run here, not even a style. */
const STRICTEST = "default-src 'none'; require-trusted-types-for 'script'; trusted-types 'none'; base-uri 'none'"
/**
 * The id on main gives the picker a place to start its selectors from, and the two list items
 * force it to tell siblings apart.
 */
const TEXT = `<title>Text</title><body><main id="text"><ul><li>One</li><li>Two</li></ul><code><b>x</b></code></main>`
/**
 * One name decodes to "a b.zip", one has a percent sign that can't be decoded, and the last link
 * leads to no file.
 */
const FILES = `<title>Files</title><a href="/a%20b.zip">A</a><a href="/100%.pdf">B</a><a href="/text">C</a>`

const folder = freshFolder()
let browser: DrivenBrowser
const user = userOf(() => browser)

/**
 * The two pages with frames are answered before the policy is set, as it would forbid their
 * frames. What they frame does carry it.
 */
const server = createServer(({ url, headers }, response) => {
  response.setHeader("content-type", "text/html")
  if (url === "/framing")
    return response.end(
      `<title>Framing</title><iframe src="/text"></iframe><iframe src="http://inner.${headers.host}/text"></iframe>`,
    )
  if (url === "/embedding") {
    const fills = "position: fixed; inset: 0; width: 100%; height: 100%; border: 0"
    // Turns shop.localhost into other.localhost, a site that the boost isn't for.
    const other = `http://${headers.host?.replace("shop", "other")}/text`
    return response.end(`<title>Embedding</title><iframe src="${other}" style="${fills}"></iframe>`)
  }
  response.setHeader("content-security-policy", STRICTEST)
  response.end(url === "/files" ? FILES : TEXT)
})
const pageOf = (path: string) => `http://shop.localhost:${(server.address() as AddressInfo).port}/${path}`

/**
 * Apart from the rest of the setup, because a test also restarts the browser on the same folder to
 * see what was kept.
 */
const start = async () => {
  browser = await DrivenBrowser.start(folder.path)
}

const open = async (path: string): Promise<string> => {
  await browser.send({ _tag: "OpenTab", input: pageOf(path) })
  // Waits for the active tab to have a title, the right address and no more loading, since the
  // address alone may be there before the page is.
  const { activeTabId } = await browser.until(`${path} is open`, ({ tabs, activeTabId }) =>
    tabs.some(({ id, title, url, loading }) => id === activeTabId && title !== "" && url.endsWith(path) && !loading),
  )
  return activeTabId!
}

const boostNow = async (): Promise<Boost> => {
  const { site } = await browser.until("there is a boost", (state) => state.site?.boost !== null)
  return site!.boost!
}
/**
 * Looks up the boost's id each time, so it can follow right after creating one and wait for it to
 * appear in the state.
 */
const change = async (changes: BoostChange) =>
  browser.send({ _tag: "ChangeBoost", id: (await boostNow()).id, change: changes })

/** Waits for what a script in the tab's page answers. */
const eventually = (tab: string, code: string, answer: unknown) =>
  vi.waitFor(async () => expect(await browser.runInPage(tab, code)).toEqual(answer), PATIENCE)
const colorOf = (selector: string) => `getComputedStyle(document.querySelector("${selector}")).color`

const setUp = async () => {
  server.listen(0, "127.0.0.1")
  await start()
}

const tearDown = async () => {
  // The browser is ended before the folder is removed, as its profile lies there.
  await browser.quit()
  server.close()
  folder.remove()
}
share(setUp, tearDown)

test("a boost restyles every open page of its site at once, holds after a restart, and shows itself to no page", async () => {
  // Both pages are open before the boost exists, so its styles have to reach documents that have
  // already loaded, and the frames inside one of them.
  const strict = await open("text")
  const framing = await open("framing")
  await browser.send({ _tag: "CreateBoost" })
  await change({ css: "main { color: rgb(1, 2, 3) }", font: "Mono", colors: "Sepia", tint: "Sky" })

  await eventually(strict, colorOf("main"), "rgb(1, 2, 3)")
  await eventually(
    framing,
    "frames[0].getComputedStyle(frames[0].document.querySelector('main')).color",
    "rgb(1, 2, 3)",
  )
  // These are the places where a page could notice a foreign style: its style sheets, adopted
  // sheets, style elements, symbols on the window and attributes on the root. The page brings none
  // of its own, so each count has to be zero.
  const seen = `[document.styleSheets.length, document.adoptedStyleSheets.length, document.querySelectorAll("style").length,
    Object.getOwnPropertySymbols(window).length, document.documentElement.attributes.length]`
  expect(await browser.runInPage(strict, seen)).toEqual([0, 0, 0, 0, 0])
  // The font reaches main and the bold text inside code, while code itself keeps its own family.
  const families = `["main", "code", "code b"].map((one) => getComputedStyle(document.querySelector(one)).fontFamily.includes("Menlo"))`
  expect(await browser.runInPage(strict, families)).toEqual([true, false, true])

  // Quits and starts on the same folder, so the boost has to come from what was saved.
  await browser.quit()
  await start()
  const again = await open("text")
  await eventually(again, `getComputedStyle(document.documentElement).filter`, "sepia(0.65)")
  // Switching it off has to undo the colour and the filter in the open page, without a reload by
  // the test.
  await change({ enabled: false })
  await eventually(again, `[${colorOf("main")}, getComputedStyle(document.documentElement).filter]`, [
    "rgb(0, 0, 0)",
    "none",
  ])
  // The next test creates a boost for the same site and counts on there being none.
  await browser.send({ _tag: "DeleteBoost", id: (await boostNow()).id })
  await browser.until("the boost is gone", ({ site }) => site?.boost === null)
})

/** How red the darkest and the brightest spot is in a part of the window. */
const brightness = async (left: number, top: number, width = 1, height = 1): Promise<[number, number]> => {
  const picture = browser.ask({ _tag: "Input", method: "Page.captureScreenshot", parameters: {} })
  const { data } = (await picture) as { readonly data: string }
  // The part is written to a buffer first because sharp takes its statistics from the input image,
  // not from the result of extract. Without this step they would be those of the whole window.
  const part = await sharp(Buffer.from(data, "base64")).extract({ left, top, width, height }).toBuffer()
  const { channels } = await sharp(part).stats()
  // Channel 0 is red, which is enough to tell dark from bright here. The default size is a single
  // pixel, for which both numbers are the same.
  return [channels[0]!.min, channels[0]!.max]
}

test("a page that leaves its background to the browser turns dark too, and what it shows of another site stays readable", async () => {
  // A point in the window where the page has no text, so its colour is the background's alone.
  const FAR_FROM_WORDS = [900, 500] as const
  await open("text")
  await browser.send({ _tag: "CreateBoost" })
  await change({ colors: "Dark" })
  await vi.waitFor(async () => expect((await brightness(...FAR_FROM_WORDS))[1]).toBeLessThan(40), PATIENCE)

  const page = await open("embedding")
  const size = "[innerWidth, innerHeight]"
  const [width, height] = (await browser.run(size)) as [number, number]
  const [pageWidth, pageHeight] = (await browser.runInPage(page, size)) as [number, number]
  // The page ends at the window's right and bottom edges but for the inset, so its left edge is
  // the window's width less the inset and the page's width. With 1000, 10 and 700 that is 290, and
  // 20 more lies inside the page, at 310.
  const corner = [width - CONTENT_INSET - pageWidth + 20, height - CONTENT_INSET - pageHeight + 20] as const
  await vi.waitFor(async () => {
    // An area of 100 by 60 holds both background and words. It has to contain something dark and
    // something bright, as dark text on a dark ground would pass the first check and fail the
    // second.
    const [darkest, brightest] = await brightness(...corner, 100, 60)
    expect(darkest).toBeLessThan(40)
    expect(brightest).toBeGreaterThan(150)
  }, PATIENCE)
  await browser.send({ _tag: "DeleteBoost", id: (await boostNow()).id })
  // Without the boost even the darkest value at that point is full white again.
  await vi.waitFor(async () => expect((await brightness(...FAR_FROM_WORDS))[0]).toBe(255), PATIENCE)
})

test("a boost's script runs once in each document, whatever the page allows, and a faulty one harms nothing else", async () => {
  const page = await open("text")
  await browser.send({ _tag: "CreateBoost" })
  // Counts its runs on the window, waits at the top level and ends in a line comment. Whatever is
  // put around the script has to allow the await and must not let the comment swallow what
  // follows.
  await change({
    js: `window.runs = (window.runs ?? 0) + 1; await null; document.title = "Boosted " + runs // the end`,
  })
  await eventually(page, "document.title", "Boosted 1")
  await change({ css: "main { color: rgb(4, 5, 6) }" })
  // The style changed in the open document and the counter still says 1, so changing the CSS
  // doesn't run the script again.
  await eventually(page, `[document.title, ${colorOf("main")}]`, ["Boosted 1", "rgb(4, 5, 6)"])
  await change({ js: "this does not compile" })
  // The title is the page's own again, so the changed script brought a fresh document. The faulty
  // script does nothing there, but the style still applies.
  await eventually(page, `[document.title, ${colorOf("main")}]`, ["Text", "rgb(4, 5, 6)"])
  await browser.send({ _tag: "DeleteBoost", id: (await boostNow()).id })
})

test("a boost that changes never takes what the user writes in a page", async () => {
  const page = await open("text")
  const field = "text.append(Object.assign(document.createElement('textarea'), { id: 'letter' }))"
  // Inserts the text as an edit, the way typing does, instead of setting the value. Both text and
  // letter are elements reached by their ids as globals.
  await browser.runInPage(page, `${field}; letter.focus(); document.execCommand("insertText", false, "Dear")`)
  await browser.send({ _tag: "CreateBoost" })
  await change({ js: "document.title = 'First'" })
  await eventually(page, "document.title", "First")
  await change({ js: "document.title = 'Second'", css: "textarea { color: rgb(4, 5, 6) }" })
  // The new style arrives while the title stays "First" and the field keeps "Dear": the page
  // wasn't loaded anew, so the second script has not run.
  await eventually(page, `[document.title, letter.value, ${colorOf("textarea")}]`, ["First", "Dear", "rgb(4, 5, 6)"])
  await browser.send({ _tag: "DeleteBoost", id: (await boostNow()).id })
})

test("elements are removed by pointing at them until Escape, unseen by the page", async () => {
  const page = await open("text")
  const events = ["mousedown", "mouseup", "click"]
  // Listens on the window in the capturing phase, which comes before any element's own handlers,
  // so an event that gets into the page at all would be noted.
  await browser.runInPage(
    page,
    `heard = []; for (const name of ${JSON.stringify(events)}) addEventListener(name, () => heard.push(name), true)`,
  )
  /** Pages end at the window's corner, but for a margin. */
  const size = "[innerWidth, innerHeight]"
  const [width, height] = (await browser.run(size)) as [number, number]
  const [pageWidth, pageHeight] = (await browser.runInPage(page, size)) as [number, number]
  // Reads the second popover on the page, which is the outline; the check for picking asks whether
  // there is any popover at all.
  const outline = '(({ style }) => [style.display, style.height])(document.querySelectorAll("[popover]")[1])'
  /** Waits for the outline round the element: a pointer that moves only once may do so before the picker is drawn. */
  const pick = async (selector: string) => {
    const box = `(({ x, y, height }) => [x, y, height])(document.querySelector("${selector}").getBoundingClientRect())`
    const [x, y, boxHeight] = (await browser.runInPage(page, box)) as [number, number, number]
    // The box is measured from the page's corner, the pointer from the window's, so the page's
    // offset is added. Five more pixels put the point inside the element and not on its edge.
    const point = [width - CONTENT_INSET - pageWidth + x + 5, height - CONTENT_INSET - pageHeight + y + 5] as const
    await vi.waitFor(async () => {
      await user.move(...point)
      // The height has to match as well, so an outline left round an element picked before doesn't
      // count.
      expect(await browser.runInPage(page, outline)).toEqual(["block", `${boxHeight}px`])
    }, PATIENCE)
    await user.click(...point)
    await eventually(page, isHidden(selector), true)
    // Removing one element doesn't end the picking; Escape does that.
    await eventually(page, isPicking, true)
  }
  const isPicking = 'document.querySelector("[popover]") !== null'
  const isHidden = (selector: string) => `getComputedStyle(document.querySelector("${selector}")).display === "none"`

  await browser.send({ _tag: "ZapElements" })
  await eventually(page, isPicking, true)
  await pick("li:nth-of-type(2)")
  await pick("b")
  await user.press("Escape")
  await eventually(page, isPicking, false)
  // Selectors start at the nearest id and number an element only where needed: the second li has
  // nth-of-type, while ul and b have no sibling of their kind.
  expect((await boostNow()).zaps).toEqual(["#text > ul > li:nth-of-type(2)", "#text > code > b"])
  // The clicks that picked the elements didn't reach the page's listeners.
  expect(await browser.runInPage(page, "heard")).toEqual([])
  // What is saved in the folder has to equal what the browser reports, field for field.
  expect(JSON.parse(readFileSync(join(folder.path, "boosts.json"), "utf8")).boosts).toEqual([await boostNow()])

  // A modal dialog goes too, and leaves the rest of the page within reach, also when the page shows it again.
  const showDialog = `dialog = document.querySelector("dialog") ?? document.body.appendChild(document.createElement("dialog"))
    dialog.textContent = "Wall"; dialog.showModal()`
  await browser.runInPage(page, showDialog)
  await browser.send({ _tag: "ZapElements" })
  await pick("dialog")
  await user.press("Escape")
  await eventually(page, isPicking, false)
  // Hiding an open modal dialog wouldn't be enough, as the rest of the page stays inert as long as
  // it is open. So it has to be closed.
  await eventually(page, "dialog.open", false)
  await browser.send({ _tag: "RunAction", id: "Reload" })
  // The global is gone once the new document is there, which shows that the reload took place
  // before the dialog is made again.
  await eventually(page, "typeof dialog", "undefined")
  await browser.runInPage(page, showDialog)
  await eventually(page, "dialog.open", false)

  // Leaving the page ends it too.
  await browser.send({ _tag: "ZapElements" })
  await eventually(page, isPicking, true)
  await browser.send({ _tag: "RunAction", id: "Reload" })
  // The picker doesn't outlive its document, but what was removed earlier stays hidden in the new
  // one.
  await eventually(page, `[${isPicking}, ${isHidden("b")}]`, [false, true])
  await browser.send({ _tag: "ZapElements" })
  await eventually(page, isPicking, true)
})

test("the mod for file links lists files of any name", async () => {
  const { activeProfileId: profile } = await browser.state()
  // The mod is saved for this host and the active profile before the page is opened.
  await browser.send({ _tag: "SaveMod", profile, manifest: galleryManifestFor("vesk.files", "shop.localhost")! })
  const names = `Array.from(document.querySelectorAll("details > a"), ({ textContent }) => textContent)`
  // The name that can't be decoded is shown as it stands, "100%.pdf", and must not keep the other
  // from being listed. The link to /text isn't listed.
  await eventually(await open("files"), names, ["a b.zip", "100%.pdf"])
})
