/*
 * Checks how an agent's page driver outlines, pictures, clicks, fills and waits in real Chromium
 * pages, also when they are hidden, minimised, crashed or held up by a dialog. A typical test
 * loads one of the staged documents, finds refs by searching the outline, acts through them and
 * reads the page back with `run`. `beforeEach` makes a new driver over the shared `page`, while
 * the page itself lives on, so a test that changes its zoom or its window has to put that back.
 * The later tests send input to a page beneath the user's own and check that neither disturbs the
 * other.
 */
import { setTimeout as wait } from "node:timers/promises"
import { type ControlError, fail } from "@ferrune/control"
import { ProtocolClient, runInFrame } from "@ferrune/platform"
import { TabId } from "@ferrune/protocol"
import { Effect } from "effect"
import sharp from "sharp"
import { beforeEach, expect, onTestFinished, test } from "vitest"
import { pageOf } from "../apps/shell/src/engine/chromium/pages.ts"
import type { Focus } from "../apps/shell/src/features/driving/acting.ts"
import { makePages, type PageDriver } from "../apps/shell/src/features/driving/page-driver.ts"
import { askInWindow } from "../packages/platform/src/desktop/boxes.ts"
import {
  at,
  chromium,
  click as clickAsUser,
  FILL,
  focus,
  page,
  pages,
  pdfOf,
  run,
  stagePages,
  whenSeen,
  windows,
  withBody,
} from "./page-stage.ts"
import { eventually, PATIENCE } from "./patience.ts"
import { typeWhile } from "./user.ts"

/**
 * The empty lists, the hidden block and the image with an empty `alt` must leave no line in the
 * outline. The values `secret` and `4111` may show there only as dots.
 */
const FORM = `<header><nav><ul><li><a href="/home">Home</a></ul></nav></header>
  <main><h1>Sign <em>up</em></h1><ul></ul>
  <form><label>Name <input name=name></label><input type=email required value="a@b.c" aria-label=Mail>
  <input type=password name=pw value=secret><input name=card-number value=4111 placeholder=Card>
  <label><input type=checkbox> Agree</label>
  <select name=land><option>Germany<option selected value=fr>France</select><input type=date name=day>
  <button type=button onclick="document.title='Hello '+this.form.name.value">Send</button>
  <button type=button class="btn fa-close"></button><button disabled>Later</button></form>
  <div style="cursor:pointer"><span>Card</span> <i>more</i></div><div hidden>Hidden</div>
  <img alt="" src=x><article><header>Plain</header></article>
  <table><tr><th>Item<tr><td>Apple<td><input type=checkbox> 3</table>
  <div contenteditable>Rich text</div>
  <my-el><template shadowrootmode=open><button onclick="this.textContent='Pressed'">In shadow</button><slot></slot></template>Slotted</my-el>`

/** Fields as pages draw them: hidden, transparent or empty, and something else in their place. */
const DRAWN = `<style>.clear { opacity: 0 }</style><div style="height:1500px"></div>
  <form><label><input type=checkbox name=terms hidden>I agree to <a href=/terms>all of our long terms</a></label>
  <input type=checkbox name=mail class=clear aria-label=Mail>
  <label title=Blue><input type=radio name=colour value=blue class=clear checked>&emsp;</label>
  <label><input type=radio name=colour value=red hidden><img alt=Red width=20 height=20></label>
  <label>Size <select name=size><option>S<option>M</select></label>
  <input type=checkbox name=trap hidden><input type=file name=bill hidden></form>
  <input class=clear aria-label=Trap><input class=clear role=combobox aria-label=Town>
  <details><summary>More</summary>Nothing</details>
  <my-button><template shadowrootmode=open><button><slot></slot></button></template>Slotted <b>name</b></my-button>
  <my-box><template shadowrootmode=open><label><input type=checkbox><slot></slot></label></template>&#8203;Subscribe</my-box>
  <iframe src=/inner width=1 height=1></iframe>`

/** What a person clicks as a whole, whatever its role says. */
const TARGETS = `<style>.hand { cursor: pointer }</style><ul><li class=hand>Ulm <b>DE</b><li>Plain</ul>
  <table><tr onclick="document.title='Opened'"><td>Order<td>5<tr class=hand><td>Other<td><input type=checkbox></table>
  <div role=row><button role=gridcell>7</button><span role=gridcell tabindex=-1>8</span></div>
  <div role=listbox aria-label=Land><div role=option aria-selected=true>France</div></div>
  <div role=combobox><input aria-label=Town></div>
  <h2 class=hand>More</h2><img class=hand src=x alt=Photo><img src=x width=1 height=1>`

// In `/frames` both frames start 1500 pixels down, and the button of `/inner` lies some 900
// further. The foreign frame is 2000 high, so scrolling the page is enough for it; the other has
// the default height and must scroll inside as well.
stagePages({
  "/targets": () => TARGETS,
  "/drawn": () => DRAWN,
  "/form": () => FORM,
  "/frames": () =>
    `<div style="height:1500px"></div><iframe src="${at("/inner", "localhost")}" title=Foreign height=2000></iframe><iframe src=/inner title=Own></iframe>`,
  "/inner": () =>
    `<p>Inside</p><div style="height:900px"></div><button onclick="this.textContent='Pressed'">Press</button><input>`,
  "/dialogs": () => `<button onclick="this.textContent = confirm('Sure?')">Ask</button>`,
})

/**
 * Any id would do, since each `pageOf` given to a driver here answers with one fixed page.
 */
const tab = TabId.make("1")
/**
 * Admits every field, sensitive or not.
 */
const allowed = () => Effect.void
let driver: PageDriver
/** The answer, or the reason and message of the failure. */
const ask = (effect: Effect.Effect<unknown, ControlError>): Promise<unknown> =>
  Effect.runPromise(
    Effect.match(effect, {
      // A failure made by `fail("Denied", "No")` becomes `Denied: No`, so tests compare refusals
      // like any other answer. Only expected failures are turned into text; a defect still rejects
      // the promise.
      onFailure: ({ reason, message }) => `${reason}: ${message}`,
      onSuccess: (answer) => answer,
    }),
  )
const WHOLE = { interactive: false, compact: false, depth: 99, ref: null, urls: false, find: null }
/**
 * If the snapshot fails, `ask` gives a string, so this gives undefined and not the reason. A test
 * that expects a refusal calls `ask` itself.
 */
const outline = async (find: string | null = null): Promise<string> =>
  ((await ask(driver.snapshot(tab, { ...WHOLE, find }))) as { snapshot: string }).snapshot
/**
 * Takes the first ref among the matching lines, so `- button "Send" [ref=e9]` gives `e9`. Hints
 * can be searched too, as in `name:pw`. Where nothing matches, the answer is a text such as `no
 * Send`, which shows up in the failing test.
 */
const refOf = async (text: string) => /\[ref=(e\d+)\]/.exec(await outline(text))?.[1] ?? `no ${text}`

// A new driver counts its refs from `e1` again, which the outlines written out below depend on.
beforeEach(() => {
  const driven = pageOf(page)
  driver = makePages({ pageOf: () => driven, runFork: (task) => Effect.runFork(task) })
})

test("an outline tells what a person sees, in the order of the page, and no secrets", async () => {
  await page.load(at("/form"))
  // Here what can be acted on is numbered in page order, `e1` to `e15`, while headings, cells and
  // plain text have no ref. Where a field has no name to show, a hint gives its `name` attribute
  // or its icon class.
  expect(await outline()).toBe(`- banner
  - navigation
    - list
      - listitem
        - link "Home" [ref=e1]
- main
  - heading "Sign up" [level=1]
  - form
    - text: "Name"
    - textbox "Name" [ref=e2]
    - textbox "Mail" [ref=e3] [type=email] [required]: "a@b.c"
    - textbox [ref=e4] [type=password] [hint="name:pw"]: "••••"
    - textbox "Card" [ref=e5]: "••••"
    - checkbox "Agree" [ref=e6]
    - text: "Agree"
    - combobox [ref=e7] [hint="name:land"]: "France"
      - option "Germany"
      - option "France" [selected]
    - textbox [ref=e8] [type=date] [hint="name:day"]
    - button "Send" [ref=e9]
    - button [ref=e10] [hint="icon:fa-close"]
    - button "Later" [ref=e11] [disabled]
  - clickable "Card more" [ref=e12]
  - article
    - text: "Plain"
  - table
    - row
      - columnheader "Item"
    - row
      - cell "Apple"
      - cell
        - checkbox [ref=e13]
        - text: "3"
  - textbox [ref=e14]: "Rich text"
  - button "In shadow" [ref=e15]
  - text: "Slotted"`)
})

/** What the user sees of the window. */
const look = () => windows.all[0]?.host?.session.send("Page.captureScreenshot", {})

test.each([
  ["the view", false, false],
  ["an element", false, true],
  ["the whole page", true, false],
])(
  "a password that the page shows is covered in a picture of %s, and its user sees no change",
  async (_, isWhole, isPart) => {
    // The colours are the evidence: blue marks what must be in the picture, lime the field that
    // must be covered.
    await page.load(
      withBody(`<style>input { all: unset; background: lime }</style><div style="height:400px"></div>
      <div role=button><p style="background:blue">Above</p><input type=password value=secret></div>
      <div style="height:3000px"></div>`),
    )
    page.setZoom(1.5)
    // Registered before anything can fail, because the next tests use the same page.
    onTestFinished(() => page.setZoom(1))
    // The zoom takes a moment to reach the page; a ratio of 1.5 is read as 15 here.
    await eventually(() => run("Math.round(devicePixelRatio * 10)"), 15)
    const ref = await refOf("Above")
    // Does what a page's own "show password" button does. The field is now an ordinary text field,
    // yet the driver must go on treating its value as secret.
    await run("document.querySelector('input').type = 'text'; scrollTo(0, 200)")
    expect(await outline("secret")).toContain("nothing matches")
    const before = await look()
    // Not awaited, so that the five looks below fall into the time in which the picture is taken.
    // Each must equal the one from before, or the user would have seen the cover.
    const pictured = ask(driver.screenshot(tab, isWhole, isPart ? ref : null))
    for (const _ of "12345") expect(await look()).toEqual(before)
    const { image } = (await pictured) as { readonly image: Uint8Array }
    // Without alpha a pixel is three bytes, six hex digits, so the matches fall exactly on pixels.
    const colors = (await sharp(image).removeAlpha().raw().toBuffer()).toString("hex").match(/.{6}/g)
    // Blue has to be found as well, since a blank picture would also be free of lime.
    expect(["0000ff", "00ff00"].map((color) => colors?.includes(color))).toEqual([true, false])
  },
)

test("whatever takes clicks has a ref", async () => {
  await page.load(at("/targets"))
  // A pointer cursor or a click handler earns a list item, row, heading or image its ref; the
  // plain item beside them has none. The image of one pixel has no line at all.
  expect(await outline()).toBe(`- list
  - listitem "Ulm DE" [ref=e1]
  - listitem
    - text: "Plain"
- table
  - row "Order 5" [ref=e2]
    - cell "Order"
    - cell "5"
  - row [ref=e3]
    - cell "Other"
    - cell
      - checkbox [ref=e4]
- row
  - gridcell "7" [ref=e5]
  - gridcell "8" [ref=e6]
- listbox "Land" [ref=e7]
  - option "France" [ref=e8] [selected]
- combobox [ref=e9]
  - textbox "Town" [ref=e10]
- heading "More" [ref=e11] [level=2]
- img "Photo" [ref=e12]`)
  // `e2` is the table row, whose own handler sets the title.
  await ask(driver.click(tab, "e2", "left", 1))
  await eventually(() => run("document.title"), "Opened")
})

test("headers that sort have refs, and each row whose group shows a hand", async () => {
  await page.load(
    withBody(`<style>.hand { cursor: pointer }</style><table><thead class=hand><tr><th>Name<th>Price
      <tbody class=hand><tr><td>Pear</table><table><tr><th aria-sort=none>Size<th>Plain</table>`),
  )
  // Searching for `ref=` keeps the lines that have one, and cutting from the first bracket leaves
  // role and name. `Plain` is missing because its header neither sorts nor shows a hand.
  expect((await outline("ref=")).replaceAll(/ \[.*/g, "").split("\n")).toEqual(
    ['row "Name Price"', 'columnheader "Name"', 'columnheader "Price"', 'row "Pear"', 'columnheader "Size"'].map(
      (line) => `- ${line}`,
    ),
  )
})

test("a form is filled as a person fills it", async () => {
  await page.load(at("/form"))
  // `Name` also matches the label's text, but that line has no ref, so the field is found.
  const [name, day, land, agree] = await Promise.all(["Name", "date", "combobox", "checkbox"].map(refOf))
  // A ref may carry a leading `@`. A checkbox is given as `true`, a select by the text of its
  // option, and a date in the form that its `value` has.
  const fields = [
    { ref: `@${name}`, value: "Ann" },
    { ref: agree, value: "true" },
    { ref: land, value: "Germany" },
    { ref: day, value: "2024-05-31" },
    { ref: await refOf("Rich"), value: "New" },
  ]
  expect(await ask(driver.fillForm(tab, fields as never, allowed))).toBeUndefined()
  // A date field turns a value it can't parse into an empty one. The driver reads the field back
  // and reports what it holds, so the agent doesn't take the text for entered.
  expect(await ask(driver.fill(tab, day as string, "31.5.", allowed))).toContain('did not take "31.5.": it holds ""')
  await ask(driver.click(tab, await refOf("Send"), "left", 1))
  await eventually(() => run("document.title"), "Hello Ann")
  // A search between slashes is a regular expression.
  expect(await outline("/checked|Germany|New/")).toBe(
    `- checkbox "Agree" [ref=e6] [checked]\n- combobox [ref=e7] [hint="name:land"]: "Germany"\n- option "Germany" [selected]\n- textbox [ref=e14]: "New"`,
  )
})

test("a password or card field takes nothing that the user refuses", async () => {
  await page.load(at("/form"))
  // Refuses sensitive fields alone, so the same check lets the name through.
  const refuse = (sensitive: boolean) => (sensitive ? Effect.fail(fail("Denied", "No")) : Effect.void)
  // Goes through the ways to a field one by one: filling it, filling it as part of a form, and
  // clicking it, after which the focus itself must be marked as sensitive.
  const tryField = async (name: string) => {
    const ref = await refOf(name)
    const filled = await ask(driver.fill(tab, ref, "Ann", refuse))
    const asForm = await ask(driver.fillForm(tab, [{ ref, value: "Ann" }], (_, sensitive) => refuse(sensitive)))
    await ask(driver.click(tab, ref, "left", 1))
    const { focus } = (await ask(driver.focusOf(tab))) as { readonly focus: Focus }
    return [filled, asForm, focus.sensitive]
  }
  // `fill` answers with what the field holds, `fillForm` with nothing.
  expect(await tryField('textbox "Name')).toEqual(["Ann", undefined, false])
  for (const name of ["name:pw", 'textbox "Card'])
    expect(await tryField(name)).toEqual(["Denied: No", "Denied: No", true])
  // Of the inputs, the third and fourth are the password and the card number; both must hold what
  // the document gave them.
  expect(await run("[...document.querySelectorAll('input')].slice(2, 4).map(({ value }) => value)")).toEqual([
    "secret",
    "4111",
  ])
})

test("fields that are filled at the same time each get their own text", async () => {
  await page.load(withBody("<input id=a><input id=b><input id=c>"))
  const fields = await Promise.all(["a", "b", "c"].map((id) => refOf(`id:${id}`)))
  // All three are started at once. If the text simply went to whatever has the focus, it could end
  // up in a neighbour's field.
  await Promise.all(fields.map((ref, index) => ask(driver.fill(tab, ref, `text ${index}`, allowed))))
  expect(await run("[a.value, b.value, c.value]")).toEqual(["text 0", "text 1", "text 2"])
})

test("text goes on where a field hands the focus on, and into a frame that is a field as a whole", async () => {
  // Each field takes one character and the first passes the focus on at key up, so `12` ends as
  // `1` and `2`.
  await page.load(withBody(`<input maxlength=1 onkeyup="next.focus()"><input id=next maxlength=1><iframe></iframe>`))
  // With `designMode` the frame's whole document can be edited, and the outline lists it as a
  // textbox.
  await run("frames[0].document.designMode = 'on'; frames[0].document.body.textContent = 'Old'")
  await ask(driver.fill(tab, await refOf("textbox"), "12", allowed))
  await ask(driver.fill(tab, await refOf("Old"), "New", allowed))
  expect(await outline("textbox")).toBe(
    '- textbox [ref=e1]: "1"\n- textbox [ref=e2] [hint="id:next"]: "2"\n- textbox [ref=e3]: "New"',
  )
})

test("fields are told and set whatever the page draws in their place", async () => {
  await page.load(at("/drawn"))
  // A hidden or transparent field is listed where something drawn stands for it, such as its
  // label, and the file field appears as a button. The two called trap have nothing in their place
  // and are left out.
  expect(await outline()).toBe(`- form
  - checkbox "I agree to all of our long terms" [ref=e1]
  - text: "I agree to"
  - link "all of our long terms" [ref=e2]
  - checkbox "Mail" [ref=e3]
  - radio "Blue" [ref=e4] [checked]
  - radio "Red" [ref=e5]
  - img "Red"
  - text: "Size"
  - combobox "Size" [ref=e6]: "S"
    - option "S" [selected]
    - option "M"
  - button [ref=e7] [hint="name:bill"]
- combobox "Town" [ref=e8]
- button "More" [ref=e9] [collapsed]
- button "Slotted name" [ref=e10]
- checkbox "Subscribe" [ref=e11]
- text: "Subscribe"`)
  // `e1` is the checkbox whose label holds a link to `/terms`: setting it must not follow that
  // link, or the form read below would be gone.
  const fields = ["e1", "e3", "e5"].map((ref) => ({ ref, value: "true" }))
  expect(await ask(driver.fillForm(tab, fields, allowed))).toBeUndefined()
  // Form data leaves out unchecked boxes, so `terms` and `mail` show that they were set and the
  // missing `trap` that it wasn't. A file field is sent even when empty.
  expect(await run("[...new FormData(document.forms[0]).keys()].join()")).toBe("terms,mail,colour,size,bill")
  // Both radios share a name, so choosing red has to take the place of blue.
  expect(await run("new FormData(document.forms[0]).get('colour')")).toBe("red")
  expect(
    await ask(driver.wait(tab, { text: "slotted name", textGone: null, ref: "e1", load: true }, 2000)),
  ).toBeUndefined()
})

test("elements in shadow trees and frames of any site are found, scrolled to and clicked", async () => {
  await page.load(at("/frames"))
  // Both refs come from one outline, because `refOf` would give the first alone.
  const lines = (await outline("Press")).split("\n").map((line) => /e\d+/.exec(line)?.[0] ?? "")
  expect(lines).toHaveLength(2)
  // Only the frame of another site is reported; one of the page's own origin gives an empty list.
  expect(await Promise.all(lines.map((ref) => ask(driver.frameUrlsOf(tab, ref))))).toEqual([
    [at("/inner", "localhost")],
    [],
  ])
  for (const ref of lines) expect(await ask(driver.click(tab, ref, "left", 1))).toBeUndefined()
  await eventually(async () => (await outline("Pressed")).split("\n").length, 2)
  // A frameset stands in place of a body, so the driver can't count on there being one.
  await page.load(withBody("<frameset><frame src=/inner></frameset>"))
  expect(await ask(driver.click(tab, await refOf("Press"), "left", 1))).toBeUndefined()
  expect(await refOf("Pressed")).toMatch(/^e/)
})

test("a click on a button whose text stands outside its shadow tree reaches it", async () => {
  // `Save` is a child of `my-b` and is merely slotted into the button, and all of it sits in the
  // shadow tree of `my-card`. The text under the pointer is thus no descendant of the button in
  // the document.
  const button = `<template shadowrootmode=open><button onclick="title = 'Saved'"><slot></slot></button></template>`
  await page.load(withBody(`<my-card><template shadowrootmode=open><my-b>${button}Save</my-b></template></my-card>`))
  expect(await ask(driver.click(tab, await refOf("Save"), "left", 1))).toBeUndefined()
})

test("a click follows what is still on its way to its place", async () => {
  const slide = "@keyframes slide { from { translate: 600px } } button { animation: slide 1s ease-in }"
  await page.load(withBody(`<style>${slide}</style><button onclick="document.title = 'Caught'">Moving</button>`))
  const ref = await refOf("Moving")
  // The animation has been running while the ref was looked up. Set back to its start, it has its
  // whole second of movement ahead when the click comes.
  await run("document.getAnimations()[0].currentTime = 0")
  expect(await ask(driver.click(tab, ref, "left", 1))).toBeUndefined()
  expect(await run("document.title")).toBe("Caught")
})

test("a click on what holds a frame never goes into the frame", async () => {
  // The frame fills the button, so a click on the button would land in the other site's document.
  // The driver has to refuse and name what is in the way.
  const frame = `<iframe src="${at("/inner", "localhost")}" style="display:block;width:200px"></iframe>`
  await page.load(withBody(`<div role=button title=Around style="width:200px">${frame}</div>`))
  expect(await ask(driver.click(tab, await refOf("Around"), "left", 1))).toContain("is covered by <iframe>")
})

test("a picture of the whole page shows all of it, and leaves the page as it was", async () => {
  // The first part is as high as the viewport. If the picture were taken by making the page's
  // viewport taller, red would grow with it.
  const parts = ["height:100vh;background:red", "height:4000px;background:blue", "height:9px;background:lime"]
  await page.load(withBody(`<body style="margin:0">${parts.map((style) => `<div style="${style}"></div>`).join("")}`))
  // The difference between the two widths is the scrollbar, so its going or coming shows here too.
  const places = () => run("[innerWidth, document.documentElement.clientWidth, scrollY]")
  await run("scrollTo(0, 300)")
  const before = await places()
  const height = Number(await run("innerHeight"))
  const { image } = (await ask(driver.screenshot(tab, true, null))) as { readonly image: Uint8Array }
  // Samples the top and the end of the red part, the blue just below it, and the middle of the
  // lime strip, which begins at `height + 4000` and is 9 pixels high.
  const rows = await Promise.all(
    [0, height - 9, height + 9, height + 4004].map((top) =>
      sharp(image).extract({ left: 9, top, width: 1, height: 1 }).removeAlpha().raw().toBuffer(),
    ),
  )
  expect(rows.map((row) => row.toString("hex"))).toEqual(["ff0000", "ff0000", "0000ff", "00ff00"])
  await eventually(places, before)
})

/** A long green page with a frame of another site, in a hidden window of its own, and what an agent does there. */
const openHidden = async () => {
  // The window is not shown here; a test that needs it on the screen first does that itself.
  const window = windows.createWindow(FILL)
  const unseen = pages.create("persist:test")
  unseen.view.setBounds(FILL)
  window.addView(unseen.view)
  const inner = withBody("<button onclick='textContent = `Pressed`'>Press</button>", "/page", "localhost")
  const frame = `<iframe src="${inner}"></iframe>`
  const load = () =>
    unseen.load(withBody(`<body style="margin:0;background:lime"><div style="height:3000px">${frame}</div>`))
  await load()
  const driven = pageOf(unseen)
  const { screenshot, snapshot, click } = makePages({ pageOf: () => driven, runFork: (task) => Effect.runFork(task) })
  const expectClick = async () => {
    // Loading again before each click gives it a frame that the driver hasn't met.
    await load()
    const look = async () => JSON.stringify(await ask(snapshot(tab, WHOLE)))
    // The distance is kept short so that the ref is the one on the button's own line. In JSON the
    // quote after `Press` is escaped, which makes four characters up to `ref=`.
    const ref = /Press.{0,9}ref=(e\d+)/.exec(await look())?.[1] ?? "none"
    expect(await ask(click(tab, ref, "left", 1))).toBeUndefined()
    await eventually(async () => (await look()).includes("Pressed"), true)
  }
  const expectPicture = async (fullPage: boolean) => {
    const answer = await ask(screenshot(tab, fullPage, null))
    expect(answer).toHaveProperty("image")
    const { image } = answer as { readonly image: Uint8Array }
    const { data, info } = await sharp(image).removeAlpha().raw().toBuffer({ resolveWithObject: true })
    // Cuts off the last row and takes its first pixel, the bottom left corner. Lime there shows
    // that the page was drawn all the way down.
    const corner = data.subarray(-3 * info.width).subarray(0, 3)
    expect([info.height, corner.toString("hex")]).toEqual([fullPage ? 3000 : FILL.height, "00ff00"])
  }
  return { window, expectClick, expectPicture }
}

test.each(["was never shown", "is minimised"])(
  "a page is pictured time and again, and clicked in a new frame of another site, in a window that %s",
  async (state) => {
    const { window, expectClick, expectPicture } = await openHidden()
    // The window has to be on the screen with the focus before it can be minimised from there.
    if (state === "is minimised") {
      window.show()
      await eventually(() => window.hasFocus, true)
      window.minimize()
      await eventually(() => window.isMinimized, true)
    }
    // Going from view to whole page and back shows whether one picture leaves the page in a state
    // that spoils the next.
    for (const fullPage of [false, true, true, false]) await expectPicture(fullPage)
    for (const _ of "123") await expectClick()
    // Neither picturing nor clicking may have brought the window up.
    expect(window.isOnScreen).toBe(false)
    window.close()
  },
)

test("a picture is finished when its window is minimised meanwhile", async () => {
  const [window] = windows.all
  // Registered first, so that later tests get their window back even if this one fails.
  onTestFinished(async () => {
    window?.show()
    await eventually(() => window?.hasFocus, true)
  })
  const client = new ProtocolClient(page, () => chromium.devtools)
  await client.attach()
  await client.send("Emulation.setFocusEmulationEnabled", { enabled: true })
  const clip = { x: 0, y: 0, width: 800, height: 3000, scale: 1 }
  // The picture reaches far below the viewport and is not awaited, so the window is minimised
  // while it is being made.
  const pictured = client.send("Page.captureScreenshot", { clip, captureBeyondViewport: true })
  window?.minimize()
  expect(await pictured).toHaveProperty("data")
})

test("a picture of an element shows just that, also on a magnified page", async () => {
  await page.load(withBody("<p style='height:60px'>Above</p><button style='all:unset;background:lime'>Here</button>"))
  page.setZoom(1.5)
  await eventually(() => run("Math.round(devicePixelRatio * 10)"), 15)
  const { image } = (await ask(driver.screenshot(tab, false, await refOf("Here")))) as { readonly image: Uint8Array }
  page.setZoom(1)
  // Looks one pixel in from the corner. If the zoom were left out of the reckoning, the cut would
  // land elsewhere on the page.
  const corner = await sharp(image).extract({ left: 1, top: 1, width: 1, height: 1 }).removeAlpha().raw().toBuffer()
  expect(corner.toString("hex")).toBe("00ff00")
})

test("a ref is good for its document alone", async () => {
  await page.load(at("/form"))
  const ref = await refOf("Send")
  await page.load(at("/form", "localhost"))
  expect(await ask(driver.click(tab, ref, "left", 1))).toContain("StaleRef: Ref e9 is not on this page")
  // Numbers go on across documents: the first form used up `e1` to `e15`, so its ninth ref, `e9`,
  // is 15 + 9 = `e24` here. An old ref therefore can't hit an element of the new page by chance.
  expect(await refOf("Send")).toBe("e24")
  expect(await ask(driver.click(tab, "9", "left", 1))).toContain('InvalidRef: "9" is not a ref')
})

test("an outline that its agent never got takes no refs with it", async () => {
  // The driver asks for this at each reading, so the test can switch from refusing to admitting on
  // the same page.
  let mayRead = false
  const driven = pageOf(page)
  const options = { pageOf: () => driven, runFork: (task: Effect.Effect<void>) => Effect.runFork(task) }
  driver = makePages({ ...options, mayRead: () => Effect.sync(() => mayRead) })
  await page.load(at("/frames"))
  expect(await ask(driver.text(tab, null))).toContain("Denied")
  expect(await ask(driver.snapshot(tab, WHOLE))).toContain("Denied")
  mayRead = true
  // Although an earlier snapshot was refused, each ref in the first outline that arrives must
  // work, in both frames.
  for (const ref of (await outline("Press")).match(/e\d+/g) ?? [])
    expect(await ask(driver.click(tab, ref, "left", 1))).toBeUndefined()
  expect((await outline("Pressed")).split("\n")).toHaveLength(2)
})

test("a dialog is told of, answered, and blocks everything else meanwhile", async () => {
  await page.load(at("/dialogs"))
  // `confirm` holds the page's script inside the click handler, so the click has to return while
  // the dialog is still open.
  await ask(driver.click(tab, await refOf("Ask"), "left", 1))
  expect(await ask(driver.status(tab, 0))).toMatchObject({ dialog: "confirm: Sure?" })
  // These are descriptions of work and start only when `ask` runs them, one after the other.
  for (const blocked of [driver.text(tab, null), driver.screenshot(tab, false, null), driver.scroll(tab, null, 0, 9)])
    expect(await ask(blocked)).toContain("DialogOpen: A dialog is open (confirm: Sure?)")
  await ask(driver.dialog(tab, true, null, allowed))
  // The button shows what `confirm` returned, so `true` means the page itself got the answer.
  await eventually(() => run("document.body.innerText"), "true")
})

test("a page that objects to being left asks the agent that drives it", async () => {
  // This handler never settles, so the page can go on only through the agent's answer.
  page.handlers = { beforeUnload: () => new Promise(() => {}) }
  await page.load(at("/form"))
  await run("onbeforeunload = (event) => event.preventDefault()")
  // Chromium lets a page object to being left only after the user has done something in it.
  await ask(driver.click(tab, await refOf("Name"), "left", 1))
  // First the agent stays, which must leave the form in place, then it leaves.
  for (const leaves of [false, true]) {
    // Not awaited, since the load can't finish before the question is answered.
    void page.load(at("/dialogs"))
    await ask(driver.untilDialog(tab))
    expect(await ask(driver.text(tab, null))).toContain("DialogOpen: A dialog is open (beforeunload: )")
    await ask(driver.dialog(tab, leaves, null, allowed))
    await eventually(() => run("location.pathname"), leaves ? "/dialogs" : "/form")
  }
})

test("waiting finds what a page or a PDF says, however its lines break", async () => {
  const wait = (text: string | null, textGone: string, patience: number) =>
    ask(driver.wait(tab, { text, textGone, ref: null, load: false }, patience))
  // Both say the same with a line break, the page also with a non-breaking space. The search has
  // plain spaces and small letters.
  for (const url of [withBody("<p>In all<br>1&nbsp;200 €"), pdfOf(["In all", "1 200 €"])]) {
    await page.load(url)
    // Both conditions have to hold; a text that was never there counts as gone.
    expect(await wait("in all 1 200", "Cancelled", PATIENCE.timeout)).toBeUndefined()
    expect(await wait(null, "In all", 900)).toBe('Timeout: Still waiting after 900ms for the text "In all" to go')
  }
})

test("of a page that crashed an agent hears what to do", async () => {
  await page.load(at("/form"))
  // The driver is at work in the page before the crash, so what it holds of the page has to be
  // given up as well.
  await ask(driver.text(tab, null))
  // The renderer dies of this command, so an error in reply is expected and dropped.
  void (await page.opened()).session.send("Page.crash").catch(() => {})
  await whenSeen("RendererGone")
  for (const work of [driver.text(tab, null), driver.scroll(tab, null, 0, 9)])
    expect(await ask(work)).toBe("PageError: The page has crashed: reload it with tab_history")
})

/**
 * Reads the focus first and hands it on, so the driver can tell whether it has moved by the time
 * it types.
 */
const typeText = (text: string) =>
  ask(Effect.flatMap(driver.focusOf(tab), ({ focus }) => driver.insertText(tab, text, focus)))

test("nothing is typed on a button, nor into a field that has lost the focus", async () => {
  await page.load(at("/form"))
  await run("document.querySelector('button').focus()")
  expect(await typeText("a b")).toContain("Invalid: Nothing that takes text has the focus")
  // The field keeps its selection after losing the focus. Text that went there anyway would
  // replace `secret`.
  await run("const { pw } = document.forms[0]; pw.focus(); pw.select(); pw.blur()")
  expect(await typeText("typed")).toContain("Invalid: Nothing that takes text has the focus")
  expect(await run("document.forms[0].pw.value")).toBe("secret")
})

test("no frame hears a key that was meant for the page, or for another frame, before it took the focus", async () => {
  await page.load(at("/frames"))
  // Two frames and the state `complete` make this text.
  await eventually(() => run("frames.length + document.readyState"), "2complete")
  const heard = () => Promise.all(page.frames.map((frame) => runInFrame(frame, "globalThis.heard ?? ''")))
  for (const frame of page.frames) await runInFrame(frame, "heard = ''; onkeydown = ({ key }) => { heard += key }; 1")
  // A body can take the focus only once it has a `tabIndex`.
  await run("document.body.tabIndex = 0; document.body.focus()")
  // Taken once, while the page itself has the focus, and used for each key below.
  const { focus } = (await Effect.runPromise(driver.focusOf(tab))) as { readonly focus: Focus }
  for (const place of ["document.querySelector('[title=Foreign]')", "document.querySelector('[title=Own]')"]) {
    await run(`${place}.focus(); 1`)
    // The focus has moved into a frame since it was read, so this key must reach nobody.
    await ask(driver.press(tab, "x", focus))
  }
  await run("document.body.focus()")
  await ask(driver.press(tab, "y", focus))
  // The `y`, pressed with the focus back in its place, is the one key heard. The order of the
  // frames doesn't matter, hence the sorting.
  expect((await heard()).sort()).toEqual(["", "", "y"])
})

/** It keeps its text itself, and has a small field that takes what is typed. */
const EDITOR = `<div onclick="field.focus()" style="height:90px"><div style="overflow:hidden;width:3px;height:1px"><textarea id=field></textarea></div></div><script>
  let [text, isSelected] = ["old", false]
  field.onkeydown = ({ key, ctrlKey }) => { isSelected = ctrlKey && key === "a" }
  field.oninput = () => { text = (isSelected ? "" : text) + field.value; field.value = "" }</script>`

/** The same without any field: the browser's own editing does nothing here. */
const OWN_EDITOR = `<div id=editor style="height:90px"><div id=field role=textbox tabindex=0 style="width:0;height:9px"></div></div>
  <script>let [text, isSelected] = ["old", false]
  field.editContext = new EditContext()
  editor.onclick = () => field.focus()
  field.onkeydown = ({ key, ctrlKey }) => { isSelected = ctrlKey && key === "a" }
  field.onpaste = (event) => {
    text = (isSelected ? "" : text) + event.clipboardData.getData("text/plain")
    event.preventDefault()
  }</script>`

test("code editors are clicked, typed into and have their text replaced; what is no field hears the keys of a text", async () => {
  for (const editor of [EDITOR, OWN_EDITOR]) {
    await page.load(withBody(editor))
    const ref = await refOf("textbox")
    expect(await ask(driver.click(tab, ref, "left", 1))).toBeUndefined()
    // The editor adds what is typed to its own text, so `old` and `er` make `older`.
    expect(await typeText("er")).toBeUndefined()
    expect(await run("text")).toBe("older")
    // The page replaces its text only if it saw Ctrl+A as the last key before; otherwise this
    // would give `oldernew`.
    expect([await ask(driver.fill(tab, ref, "new", allowed)), await run("text")]).toEqual(["new", "new"])
  }
  await page.load(
    withBody("<canvas id=field tabindex=0></canvas><script>field.onkeydown = ({ key }) => { keys += key }</script>"),
  )
  await run("keys = ''; field.focus()")
  await typeText("Ab\n1")
  // The canvas takes no text, so each character must come as a key, and the line break as Enter.
  expect(await run("keys")).toBe("AbEnter1")
})

test("a text goes on in the field that its first key opens, unless that is a secret one", async () => {
  const sheet = `<div id=field tabindex=0></div><input id=cell hidden><script>
    field.onkeydown = () => { cell.hidden = false; cell.focus() }</script>`
  // The first key opens the field and lands in it. In a text field the rest follows; in a password
  // field it stops after `F`, and the agent has to look again.
  for (const [type, answer, typed] of [
    ["text", undefined, "Four"],
    ["password", "NotActionable: The focus has moved: look at the page", "F"],
  ]) {
    await page.load(withBody(sheet))
    await run(`cell.type = "${type}"; field.focus()`)
    expect([await typeText("Four"), await run("cell.value")]).toEqual([answer, typed])
  }
})

const FIELD = "<input id=field>"

/** The user is in the page on top; another one lies beneath it. */
const driveHidden = async (body: string, userBody = FIELD) => {
  const hidden = pages.create("persist:test")
  hidden.view.setBounds(FILL)
  // Position 0 puts the view beneath the user's page, in the same window.
  windows.all[0]?.addView(hidden.view, 0)
  await Promise.all([hidden.load(withBody(body)), page.load(withBody(userBody))])
  await focus("field")
  const client = new ProtocolClient(hidden, () => chromium.devtools)
  await client.attach()
  // Makes the page behave as if it had the focus, which really stays with the user's page.
  await client.send("Emulation.setFocusEmulationEnabled", { enabled: true })
  const click = async (x = 100, y = 100, button = "left") => {
    for (const type of ["mousePressed", "mouseReleased"])
      await client.send("Input.dispatchMouseEvent", { type, x, y, button, clickCount: 1 })
  }
  const press = async (key: string, code = key, modifiers = 0) => {
    for (const type of ["rawKeyDown", "keyUp"])
      await client.send("Input.dispatchKeyEvent", { type, key, code, modifiers, windowsVirtualKeyCode: 13 })
  }
  return { hidden, client, click, press }
}

test("a program's click reaches no frame of another site that it isn't meant for", async () => {
  // The button fills the frame and the frame fills the page, so a click at any point would hit it.
  const inner = withBody("<button style='position:fixed;inset:0'>", "/page", "localhost")
  const { hidden, client } = await driveHidden(`<iframe src="${inner}" style="position:fixed;inset:0"></iframe>`)
  const frame = hidden.frames.find(({ parentId }) => parentId !== undefined)!
  await runInFrame(
    frame,
    `heard = []; for (const type of ["pointerdown", "mousedown", "click"])
    addEventListener(type, () => heard.push(type)); 1`,
  )
  // Beside the protocol's own parameters, the client is told which frames the input is meant for.
  const click = async (frames: ReadonlyArray<string>) => {
    for (const type of ["mousePressed", "mouseReleased"])
      await client.send("Input.dispatchMouseEvent", { type, x: 100, y: 100, button: "left", clickCount: 1, frames })
    return runInFrame(frame, "heard")
  }
  // With the page alone named, the frame hears nothing, although it lies under the pointer.
  expect(await click([hidden.frames[0]!.id])).toEqual([])
  expect(await click([hidden.frames[0]!.id, frame.id])).toEqual(["pointerdown", "mousedown", "click"])
})

/**
 * A mouse event has no `key`, so a click is logged by its type and a key press by its key.
 */
const COUNTING = `<body style="height:600px"><script>log = []
  for (const type of ["click", "keydown"]) addEventListener(type, ({ key }) => log.push(key ?? type))</script>`

const framedField = () => {
  // The frame posts its text to the page, which keeps it as `value` on the frame element. The test
  // can thus read `field.value` in both cases.
  const field = `<input id=inner autofocus oninput="parent.postMessage(value, '*')">`
  return `<iframe id=field src="${withBody(field, "/page", "localhost")}"></iframe>
    <script>field.value = ""; onmessage = ({ data }) => { field.value = data }</script>`
}

test.each([
  ["in a page", () => FIELD],
  ["in a frame of another site", framedField],
])("a program clicks and presses keys in a hidden page, and the user types on %s", async (_, userBody) => {
  const { hidden, click, press } = await driveHidden(COUNTING, userBody())
  const frame = page.frames.find(({ parentId }) => parentId !== undefined)
  // Repeated until the frame really has the focus, as the typing would otherwise start in the page
  // around it.
  if (frame) await eventually(() => runInFrame(frame, "inner.focus(); document.hasFocus()"), true)
  const work = async () => {
    for (let count = 0; count < 3; count++) {
      await click()
      await press("Enter")
      // Modifier 2 is Ctrl in the protocol; the page still logs the key as `l`.
      await press("l", "KeyL", 2)
    }
  }
  const session = windows.all[0]?.host?.session
  // The user's keys enter through the window's own session while the program works in the hidden
  // page, so the two overlap.
  const typed = await typeWhile(work(), (key) => session?.send("Input.dispatchKeyEvent", key))
  await eventually(
    async () => [await run("field.value"), await run("log.join()", hidden)],
    [typed, Array(3).fill("click,Enter,l").join()],
  )
})

test("a program opens no menu over the page that the user is on, and its user does", async () => {
  const { hidden, click } = await driveHidden("")
  const told: Array<string> = []
  for (const each of [hidden, page]) each.on("event", ({ _tag }) => told.push(_tag))
  // One right click goes to the hidden page, the next through the driver to the page that the user
  // is on. Neither may open a menu.
  await click(100, 100, "right")
  await ask(driver.click(tab, await refOf("textbox"), "right", 1))
  // It comes a moment after the click.
  await wait(300)
  expect(told).not.toContain("ContextMenu")
  // The user's own right click does open one, which shows that the events above would have been
  // noticed.
  await clickAsUser("right")
  await whenSeen("ContextMenu")
})

const askUser = () => {
  const host = windows.all[0]?.host
  const asked = askInWindow(
    { host },
    { message: "Allow?", detail: "", buttons: ["No", "Yes"], defaultButton: 1, cancelButton: 0 },
  )
  // Sends Escape as the user's key. The question must then give button 0, its `cancelButton`, and
  // not the default "Yes".
  const refuse = async () => {
    await host?.session.send("Input.dispatchKeyEvent", {
      type: "rawKeyDown",
      key: "Escape",
      code: "Escape",
      windowsVirtualKeyCode: 27,
    })
    expect(await asked).toMatchObject({ button: 0 })
  }
  return { asked, refuse }
}

test("no input of a program reaches a question of the browser", async () => {
  const { hidden, click, press } = await driveHidden(COUNTING)
  const { asked, refuse } = askUser()
  await wait(700)
  // Not awaited here: the key may be held back until the question is gone, and waiting for it
  // would then never end.
  const pressed = press("Enter")
  // 15 rows of 9 clicks cover the window, so wherever the buttons of the question are drawn,
  // clicks fall around them.
  for (let y = 20; y < 600; y += 40) for (let x = 20; x < 800; x += 90) await click(x, y)
  // The plain text wins the race unless the question has already been answered.
  expect(await Promise.race([asked, "unanswered"])).toBe("unanswered")
  await refuse()
  await pressed
  // The program's key isn't lost: it arrives in its own page.
  expect(await run("log.at(-1)", hidden)).toBe("Enter")
})

test("the user has the keyboard again when a question goes while a program borrows it", async () => {
  const { hidden, click } = await driveHidden(COUNTING)
  const { refuse } = askUser()
  await wait(700)
  // So the loan is still being prepared when the question goes.
  await run("setTimeout(() => { for (const end = Date.now() + 250; Date.now() < end; ); })", hidden)
  const clicked = click()
  // 100 milliseconds fall within the 250 for which the hidden page is busy, so the click is still
  // under way when the question closes.
  await wait(100)
  await refuse()
  await clicked
  await eventually(() => run("document.hasFocus()"), true)
})
