/*
 * Tries out, in a headless Chromium, what a user does to a page by hand: correcting a word,
 * dragging, copying a picture, pinching and choosing from a field's list. Each test loads a small
 * document through the shared stage, sends input over the protocol and then polls until the page,
 * the noted events or a spied call to the host shows the outcome. The stage puts a fresh `page`
 * and `events` in place before each test, while `folder` and the profile in it last for the whole
 * file. The spelling tests run only where a checker is found.
 */
import { readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { copyImage, offerFileInFrame, runIsolated } from "@ferrune/platform"
import { expect, test, vi } from "vitest"
import {
  click,
  events,
  focus,
  folder,
  hover,
  mouse,
  page,
  pages,
  press,
  run,
  stagePages,
  whenSeen,
  withBody,
} from "./page-stage.ts"
import { eventually } from "./patience.ts"
import { hasChecker } from "./spell-checker.ts"

stagePages()

// This runs while the file is being collected, so the variable is set before the stage's
// `beforeAll` starts Chromium.
vi.stubEnv("DICTIONARY", "en_US")

const openMenu = async () => {
  // `whenSeen` takes the last event of a kind, so a menu of an earlier click would be found at
  // once if it stayed in the list. The array is emptied in place because the page's listener goes
  // on pushing to this very one.
  events.length = 0
  await click("right")
  return (await whenSeen("ContextMenu")).request
}

test.runIf(hasChecker).each([
  ["a field", `<input id="field" value="recieve it">`],
  ["a text area", `<textarea id="field">recieve it</textarea>`],
  ["rich text", `<div id="field" contenteditable><b>recieve</b> it</div>`],
])("a misspelled word in %s is replaced by a guess, as if it were typed", async (_, body) => {
  // `typed` is set by an input event alone, so a replacement that changed the text without such an
  // event would fail. The `div` has no `value`, hence `innerText`.
  await page.load(withBody(`${body}<script>oninput = () => { typed = field.value ?? field.innerText }</script>`))
  expect(await openMenu()).toMatchObject({
    misspelledWord: "recieve",
    suggestions: expect.arrayContaining(["receive"]),
  })
  page.menus.replaceWord("receive")
  await eventually(() => run("globalThis.typed"), "receive it")
  expect(await openMenu()).toMatchObject({ misspelledWord: "", suggestions: [] })
})

test.runIf(hasChecker).each([`<input type="password" value="recieve">`, `<input spellcheck="false" value="recieve">`])(
  "nothing is checked in %s",
  async (body) => {
    await page.load(withBody(body))
    // `editable` shows that the click did land in the field; otherwise a menu beside it would pass
    // too.
    expect(await openMenu()).toMatchObject({ editable: true, misspelledWord: "" })
  },
)

test.runIf(hasChecker)(
  "a learned word is right, and one of a private session is kept from others and the disk",
  async () => {
    const { spelling } = pages
    spelling.learn("persist:test", "Ferrune")
    spelling.learn("private", "Zorblat")
    const wrongIn = (partition: string) =>
      Promise.all(["Ferrune", "Zorblat"].map(async (word) => (await spelling.check(partition, word)).misspelledWord))
    // Each row holds one partition's answers for Ferrune and Zorblat, in that order. The private
    // session knows both words, the lasting one still finds Zorblat wrong.
    expect([await wrongIn("persist:test"), await wrongIn("private")]).toEqual([
      ["", "Zorblat"],
      ["", ""],
    ])
    // The whole content is compared, which also shows that Zorblat was not written there.
    expect(readFileSync(join(folder, "profile/Default/Custom Dictionary.txt"), "utf8")).toBe("Ferrune\n")
  },
)

test("a drag carries the file that was offered to it, unread by the page", async () => {
  const file = join(folder, "report.txt")
  writeFileSync(file, "secret")
  const spy = `addEventListener("dragstart", (event) => { seen = event.dataTransfer.files.length }, true)`
  await page.load(withBody(`<a href="/there">A link</a><script>${spy}</script>`))
  const { session, tree } = await page.opened()
  // Hides the imported `mouse` within this test; `hover` still uses the stage's own.
  const mouse = (type: "mousePressed" | "mouseMoved", x: number) =>
    session.send("Input.dispatchMouseEvent", { type, x, y: 16, button: "left", buttons: 1, clickCount: 1 })
  // Without a display nothing takes the drag: what is put into it is noted in the world of our scripts.
  const inOurWorld = (code: string) => runIsolated(tree.main, "ferrune", code)
  // The method is replaced in the isolated world only, so the page's own prototype stays as it
  // was. The final `1` makes the result a plain number.
  await inOurWorld("(added = [], DataTransferItemList.prototype.add = ({ name, size }) => added.push([name, size]), 1)")
  await hover()
  await mouse("mousePressed", 14)
  // The file has to be offered before the moves below, as they are what turns the press into a
  // drag.
  await offerFileInFrame(tree.main, file)
  for (const x of [30, 60]) await mouse("mouseMoved", x)
  // "secret" is six bytes long, hence the size 6.
  await eventually(() => inOurWorld("added"), [["report.txt", 6]])
  // The page's listener would have set `seen`, even to 0. `typeof` can ask for a global that was
  // never made without throwing.
  expect(await run("typeof seen")).toBe("undefined")
})

const CARD = `<div draggable="true">A card</div>`

test.each([
  ["no link", `<a href="/there">A link</a>`, false],
  ["what a page made draggable in a web component", `<template shadowrootmode="open">${CARD}</template>`, true],
  ["that in a closed one", `<template shadowrootmode="closed">${CARD}</template>`, true],
  ["a link that a page made draggable", `<a href="/there" draggable="true">A link</a>`, true],
])("a finger drags %s", async (_, item, isDragged) => {
  // The window hears the event on its way up, after listeners further down had their chance to
  // prevent it. Without any `dragstart`, `dragged` stays undefined, so the row with `false` needs
  // a drag that began and was prevented.
  const note = "ondragstart = ({ defaultPrevented }) => { dragged = !defaultPrevented }"
  await page.load(withBody(`<div>${item}</div><script>${note}</script>`))
  await hover()
  await mouse("mousePressed", { button: "left", buttons: 1, clickCount: 1 })
  // Only a real finger's long press begins a drag.
  await run(`dispatchEvent(new PointerEvent("pointerdown", { pointerType: "touch" }))`)
  for (const x of [30, 60]) await mouse("mouseMoved", { x, button: "left", buttons: 1 })
  await eventually(() => run("globalThis.dragged"), isDragged)
})

test("the picture under a menu is copied in its own size", async () => {
  // The canvas is 3 by 2 pixels but drawn at 90 by 60, so a copy taken from the screen would have
  // other measures.
  await page.load(withBody(`<canvas width="3" height="2" style="width: 90px; height: 60px"></canvas>`))
  await openMenu()
  // The mocked call keeps the picture from the real clipboard and lets its arguments be read.
  const call = vi.spyOn((await page.opened()).host, "call").mockResolvedValue(undefined as never)
  await copyImage(page)
  const [name, { png }] = call.mock.lastCall as unknown as [string, { png: string }]
  // A PNG begins with 8 bytes of signature, then the length and type of its first chunk, 4 bytes
  // each. The width follows at byte 16 and the height at 20, both big-endian.
  const [width, height] = [16, 20].map((at) => Buffer.from(png, "base64").readUInt32BE(at))
  expect([name, width, height]).toEqual(["clipboard.writePicture", 3, 2])
  call.mockRestore()
})

test("a pinch magnifies the page around the fingers, three times at most, and leaves the window as it is", async () => {
  const { host } = await page.opened()
  const pinch = (scaleFactor: number) =>
    host.session.send("Input.synthesizePinchGesture", { x: 600, y: 300, scaleFactor, gestureSourceType: "mouse" })
  const SEEN = "['scale', 'offsetLeft', 'offsetTop'].map((name) => visualViewport[name])"
  const inWindow = async () =>
    (await host.session.send("Runtime.evaluate", { expression: `${SEEN}.join()` })).result.value
  // On a busy machine a part of a gesture is lost.
  const pinchUntil = (factor: number, seen: unknown) => eventually(() => pinch(factor).then(() => run(SEEN)), seen)
  await hover()
  // The point under the fingers stays in place: at scale 3 the left edge lies at 600 - 600 / 3 =
  // 400 and the top at 300 - 300 / 3 = 200. A precision of -1 allows a difference of less than 5.
  // Repeating the pinch does no harm, since the scale stops at 3.
  await pinchUntil(3.5, [3, expect.closeTo(400, -1), expect.closeTo(200, -1)])
  await eventually(inWindow, "1,0,0")
  // The protocol's pointer counts in the page's lengths, a menu's place in the window's.
  expect(await openMenu()).toMatchObject({ x: 3 * 14, y: 3 * 16 })
  await pinchUntil(0.3, [1, 0, 0])

  page.setZoom(1.5)
  await eventually(() => run("devicePixelRatio"), 1.5)
  await pinch(1.5)
  await eventually(() => run("[visualViewport.scale > 1, devicePixelRatio]"), [true, 1.5])
})

test("a field offers what fits of its list, also as that grows, and a row is taken by keys", async () => {
  const list = `<datalist id="list"><option>Bern<option label="Basel">BS<option>Genf<option disabled>Biel</datalist>`
  await page.load(withBody(`<input id="field" list="list">${list}`))
  const { host } = await page.opened()
  const tell = vi.spyOn(host, "tell")
  // Reads the rows of the last message about suggestions. A message without rows gives undefined,
  // which is how a closed list shows at the end.
  const rows = () =>
    (
      tell.mock.calls.findLast(([name]) => name.endsWith("Suggestions"))?.[1] as { rows?: Array<{ value: string }> }
    )?.rows?.map(({ value }) => value)
  await focus("field")
  // The script in our world must be there before the key is typed, or it would miss it.
  await eventually(async () => runIsolated(page.frames[0]!, "ferrune", "Boolean(ferrune.suggestions)"), true)
  await press("b")
  await eventually(rows, ["Bern", "BS"])
  await run(`list.append(new Option("Brig"))`)
  await eventually(rows, ["Bern", "BS", "Brig"])
  // From no chosen row, the first ArrowUp goes to the last one, Brig, and the second to BS. Enter
  // fills in the value BS, not its label Basel.
  for (const key of ["ArrowUp", "ArrowUp", "Enter"]) await press(key, 0, key)
  await eventually(async () => [await run("field.value"), rows()], ["BS", undefined])
  tell.mockRestore()
})
