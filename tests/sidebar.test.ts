/*
 * Drives a whole browser through DevTools input and its own commands, and checks what the sidebar,
 * the drags, the splits and the title rows make of them. setUp fills the module's site, folder and
 * browser, and the helpers read these when they are called, so none of them may run earlier. A
 * test finds its tabs by the titles of their pages, acts by mouse or by command, and then waits
 * for the state, for measured boxes or for the focus. Tests leave pins, folders and splits behind,
 * so one that needs a certain tab in front selects it first.
 */
import { setTimeout as wait } from "node:timers/promises"
import type { ShellCommand } from "@ferrune/protocol"
import { expect, test, vi } from "vitest"
import { DrivenBrowser, freshFolder, startSite } from "./driver.ts"
import { eventually, PATIENCE } from "./patience.ts"
import { share } from "./share.ts"

type Boxes = ReadonlyArray<ReadonlyArray<number>>
type Point = { readonly x: number; readonly y: number }

/**
 * The bit for a move in the protocol's mask of drag operations, where a copy is 1 and a link is 2.
 */
const MOVE = 16

let site: Awaited<ReturnType<typeof startSite>>
let folder: ReturnType<typeof freshFolder>
let browser: DrivenBrowser

const setUp = async () => {
  site = await startSite()
  folder = freshFolder()
  browser = await DrivenBrowser.start(folder.path)
  for (const name of ["one", "two", "three"]) await browser.send({ _tag: "OpenTab", input: site.url(name) })
  // A tab has its title only once its page has come, and tabOf finds tabs by nothing else, so
  // tests may not begin before all three titles are there.
  await browser.until("three pages", ({ tabs }) => tabs.filter(({ title }) => title.startsWith("Page ")).length === 3)
}
const tearDown = async () => {
  await browser.quit("SIGKILL")
  folder.remove()
  site.close()
}
share(setUp, tearDown)

/**
 * Takes methods of other DevTools domains too: the test of the window's sizes sends Browser
 * commands through it.
 */
const input = (method: string, parameters: object) => browser.ask({ _tag: "Input", method, parameters })

/**
 * Measures in the interface's own document. A box at x 10 and y 40 that is 200 wide and 36 high
 * gives (110, 58). JSON.stringify turns the selector into a quoted literal, so the quotes in an
 * attribute selector survive. The element has to exist, or the script throws.
 */
const middleOf = async (selector: string): Promise<Point> =>
  (await browser.run(`(() => {
    const { x, y, width, height } = document.querySelector(${JSON.stringify(selector)}).getBoundingClientRect()
    return { x: x + width / 2, y: y + height / 2 }
  })()`)) as Point

/**
 * Looks every 10 ms from within the document, so that no round trip is spent on each look. It sets
 * no limit of its own: a selector that never matches keeps it waiting.
 */
const untilThere = (selector: string) =>
  browser.run(`new Promise((done) => {
    const look = () => (document.querySelector(${JSON.stringify(selector)}) === null ? setTimeout(look, 10) : done())
    look()
  })`)

/** Rows slide to their places. */
const untilStill = async (selector: string) => {
  // The second point is made up, so that the loop measures at least once more. With the row at
  // 300, then 280, then 280, the pairs are (300, 0), (0, 280) and (280, 280), and the last one
  // ends it.
  let [last, now] = [await middleOf(selector), { x: 0, y: 0 }]
  while (last.x !== now.x || last.y !== now.y) {
    await wait(100)
    ;[last, now] = [now, await middleOf(selector)]
  }
}

/**
 * The field buttons tells what is held after the event: nothing after a release, else the left
 * button, as 1. Moves count as held too, which is what makes them a drag.
 */
const mouse = (type: string, point: Point, clickCount = 0) =>
  input("Input.dispatchMouseEvent", {
    type,
    ...point,
    clickCount,
    button: "left",
    buttons: type === "mouseReleased" ? 0 : 1,
  })

const click = async (selector: string) => {
  // Measured once for both events, since a press and a release on different elements make no click
  // on either. A row that still slides can be missed, which is why some tests call untilStill
  // first.
  const point = await middleOf(selector)
  await mouse("mousePressed", point, 1)
  await mouse("mouseReleased", point, 1)
}

const tabOf = async (name: string) => {
  const tab = (await browser.state()).tabs.find(({ title }) => title === `Page ${name}`)
  // Fails here by name, as an undefined id would only show later, as a selector that matches
  // nothing.
  if (tab === undefined) throw new Error(`There is no tab ${name}`)
  return tab.id
}

const dropTab = async (id: string, end: Point) => {
  // The id travels under the type that the sidebar's drops are told by. No drag has to be under
  // way for this, which the test of a page's false tab makes use of.
  const data = { items: [{ mimeType: "application/x-vesk-tab", data: id }], dragOperationsMask: MOVE }
  for (const type of ["dragEnter", "dragOver", "drop"]) await input("Input.dispatchDragEvent", { type, ...end, data })
}

/** Drags a tab as the system would, which carries nothing in a browser without a screen. */
const dragTab = async (name: string, to: () => Promise<Point>) => {
  const id = await tabOf(name)
  const from = await middleOf(`[data-select-tab="${id}"]`)
  // From here on Chromium hands a drag to the protocol's client instead of the system, so the drop
  // has to be sent by hand in dropTab.
  await input("Input.setInterceptDrags", { enabled: true })
  await mouse("mousePressed", from, 1)
  // Far enough from the press to count as a drag and not as an unsteady click.
  await mouse("mouseMoved", { x: from.x + 20, y: from.y + 20 })
  await untilThere(".while-dragging")
  // Asked for only now, as a target may appear, move or be scrolled to once the drag has begun. A
  // point that was measured before the press could be out of date.
  const end = await to()
  await dropTab(id, end)
  await mouse("mouseReleased", end, 1)
  // The setting belongs to the session and not to one drag, so it would hold for later ones too.
  await input("Input.setInterceptDrags", { enabled: false })
}

test("a page that is clicked while it comes up has the keyboard, and no hidden page has it", async () => {
  const tabs = await Promise.all(["one", "two"].map(tabOf))
  for (const tab of tabs) {
    // The closing 0 is the script's result, in place of a function, which can't be sent back as a
    // value.
    await browser.runInPage(tab, "onkeydown = () => { globalThis.heard = true }; 0")
    await click(`[data-select-tab="${tab}"]`)
    await browser.untilDrawn(tab)
  }
  // The first loop ends on two, so the order one, two, one, two makes each click a real change of
  // page.
  for (const tab of [...tabs, ...tabs]) {
    await browser.runInPage(tab, "globalThis.heard = false")
    await click(`[data-select-tab="${tab}"]`)
    // Short enough for the next click to meet the page while it still comes up, which is the case
    // under test.
    await wait(25)
    for (const type of ["mousePressed", "mouseReleased"]) await mouse(type, { x: 800, y: 400 }, 1)
    await vi.waitFor(async () => {
      // Sent anew with each try, because a key that is pressed before the page has the focus is
      // lost to it. Were the focus in a hidden page, this one would never hear any.
      await input("Input.dispatchKeyEvent", { type: "keyDown", key: "a", text: "a" })
      expect(await browser.runInPage(tab, "globalThis.heard")).toBe(true)
    }, PATIENCE)
  }
})

test("what a page passes off as a dragged tab moves none", async () => {
  const before = (await browser.state()).tabs.map(({ id, zone }) => [id, zone])
  await dropTab(await tabOf("one"), await middleOf(".profile-pane.active .profile-name"))
  // There is no event to await when nothing should happen, so a wrong move gets half a second to
  // show. The comparison covers the order of the tabs as well as their zones.
  await wait(500)
  expect((await browser.state()).tabs.map(({ id, zone }) => [id, zone])).toEqual(before)
})

test("a click shows a tab's page, and dropping tabs pins them and makes a folder", async () => {
  const [one, two] = [await tabOf("one"), await tabOf("two")]
  await click(`[data-select-tab="${one}"]`)
  await browser.until("the clicked tab", ({ activeTabId }) => activeTabId === one)

  await dragTab("one", () => middleOf(".profile-pane.active .profile-name"))
  await browser.until("a pinned tab", ({ tabs }) => tabs.some(({ id, zone }) => id === one && zone === "Pinned"))
  // Dropping on the profile's name pins a tab, while dropping on another tab puts both into a new
  // folder, whose name is then open for editing.
  await dragTab("two", () => middleOf(`[data-tab="${one}"]`))
  const { folders } = await browser.until("a folder", (state) => state.renamingFolder !== null)
  // Inserted text goes to whatever has the focus, so typing earlier would lose the name.
  await untilThere("[data-name='App.folderName']:focus")
  await input("Input.insertText", { text: "Trips" })
  await input("Input.dispatchKeyEvent", { type: "keyDown", key: "Enter", windowsVirtualKeyCode: 13, text: "\r" })
  const named = await browser.until("its name", (state) => state.folders[0]?.name === "Trips")
  expect(named.tabs.filter((tab) => tab.folder === folders[0]?.id).map(({ id }) => id)).toEqual([one, two])
})

test("a finger that brings up a tab's × with its tap chooses the tab, and doesn't close it with a second one", async () => {
  const [one, three] = [await tabOf("one"), await tabOf("three")]
  await browser.send({ _tag: "SelectTab", id: one })
  await browser.until("another tab", ({ activeTabId }) => activeTabId === one)
  await untilStill(`[data-select-tab="${three}"]`)
  const point = await middleOf(`[data-tab="${three}"] > .close`)
  const touchPoints = [point]
  // As systems do for a finger.
  await input("Input.dispatchMouseEvent", { type: "mouseMoved", ...point })
  // The first pause lets the × come up beneath the finger before the second tap. The longer one
  // gives a wrong close time to happen, after which the tapped tab could no longer be the active
  // one.
  for (const pause of [200, 500]) {
    await input("Input.dispatchTouchEvent", { type: "touchStart", touchPoints })
    await input("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] })
    await wait(pause)
  }
  await browser.until("the tapped tab", ({ activeTabId }) => activeTabId === three)
})

test("a tab dropped on the edge of the page stands beside it", async () => {
  const [one, three] = [await tabOf("one"), await tabOf("three")]
  await click(`[data-select-tab="${one}"]`)
  await browser.until("the clicked tab", ({ activeTabId }) => activeTabId === one)
  await dragTab("three", async () => {
    // The drop counts as a split only where the browser offers a place for it, so the point is
    // given after that overlay is there. In a window of 1440 by 900 it is (1400, 450).
    await browser.until("a place beside the page", ({ overlay }) => overlay?._tag === "SplitDrop")
    const [width, height] = (await browser.run("[innerWidth, innerHeight]")) as [number, number]
    return { x: width - 40, y: height / 2 }
  })
  const { splits } = await browser.until("a split", (state) => state.splits.length === 1)
  expect(splits[0]?.tabs).toEqual([one, three])
})

/** Where the interface leaves room for pages, and where they lie. */
const readRooms = () =>
  browser.run(`(() => {
    const boxesOf = (elements) =>
      Array.from(elements, (element) => {
        const { x, y, width, height } = element.getBoundingClientRect()
        return [x, y, width, height].map(Math.round)
      }).sort(([one], [other]) => one - other)
    const pages = [...parent.document.querySelectorAll("controlledframe")]
    return [
      boxesOf(document.querySelectorAll(".pane")),
      boxesOf(pages.filter(({ style }) => style.visibility === "visible")),
    ]
  })()`) as Promise<readonly [Boxes, Boxes]>

test("whatever becomes of the window and of what it shows, the pages fill the room that is left for them", async () => {
  const [one, three] = [await tabOf("one"), await tabOf("three")]
  let last: unknown
  const fill = async (what: string, ...pages: ReadonlyArray<string>) =>
    vi.waitFor(async () => {
      const [rooms, places] = await readRooms()
      // The boxes must differ from those of the step before. Otherwise the old layout, in which
      // rooms and pages agree as well, would pass before the change has arrived. Each step below
      // therefore has to alter the rooms.
      expect(rooms, what).not.toEqual(last)
      expect(places, what).toEqual(rooms)
      const sizes = await Promise.all(pages.map((page) => browser.runInPage(page, "[innerWidth, innerHeight]")))
      // Cuts the place off and keeps the size: [300, 40, 560, 800] becomes [560, 800]. The boxes
      // are sorted from left to right, so the pages must be named in that order.
      expect(sizes, what).toEqual(rooms.map((room) => room.slice(2)))
      last = rooms
    }, PATIENCE)
  const { windowId } = (await input("Browser.getWindowForTarget", {})) as { readonly windowId: number }
  const setWindow = (bounds: object) => input("Browser.setWindowBounds", { windowId, bounds })
  const press = (button: string) => click(`.caption-buttons [aria-label=${button}]`)
  const untilWindow = (state: string) => eventually(() => browser.ask({ _tag: "WindowState" }), state)

  await browser.send({ _tag: "SelectTab", id: one })
  await browser.send({ _tag: "SplitWithTab", id: three, side: "Right" })
  await fill("a pair", one, three)
  const { splits } = await browser.state()
  const changes: ReadonlyArray<ShellCommand> = [
    { _tag: "ResizeSplit", id: splits[0]!.id, sizes: [0.6, 0.4] },
    { _tag: "ResizeSidebar", width: 320 },
    { _tag: "RunAction", id: "ResetSidebarWidth" },
    { _tag: "RunAction", id: "ToggleSidebar" },
    { _tag: "RunAction", id: "ToggleSidebar" },
    { _tag: "SetAddressBar", place: "Sidebar" },
    { _tag: "SetAddressBar", place: "Unified" },
  ]
  for (const change of changes) {
    await browser.send(change)
    await fill(JSON.stringify(change), one, three)
  }

  // The same button maximizes, restores and leaves full screen, so what it does depends on the row
  // before.
  const states: ReadonlyArray<readonly [state: string, change: () => Promise<unknown>]> = [
    ["isNormal", () => setWindow({ width: 1100, height: 800 })],
    ["isMaximized", () => press("Maximize")],
    ["isNormal", () => press("Maximize")],
    ["isFullScreen", () => browser.send({ _tag: "RunAction", id: "ToggleFullScreen" })],
    ["isNormal", () => press("Maximize")],
  ]
  for (const [state, change] of states) {
    await change()
    await untilWindow(state)
    await fill(state, one, three)
  }
  await press("Minimize")
  await untilWindow("isMinimized")
  await setWindow({ windowState: "normal" })
  // Another size than the 1100 by 800 of the last comparison, as fill accepts no rooms that are
  // equal to the earlier ones.
  await setWindow({ width: 1440, height: 900 })
  await fill("back from the taskbar", one, three)

  await browser.send({ _tag: "RunAction", id: "SeparateSplit" })
  await fill("a pair that was separated", three)
  await browser.send({ _tag: "SplitWithTab", id: one, side: "Left" })
  await fill("a pair again", one, three)
  await browser.send({ _tag: "MoveTab", id: three, zone: "Favorite", index: 0 })
  await fill("a pair that a tab was moved out of", one)
})

test("a clicked tab's page gets the keyboard, also one that has to wake first", async () => {
  const two = await tabOf("two")
  await browser.send({ _tag: "MoveTab", id: two, zone: "Pinned", index: 0 })
  await browser.until("the tab in its place", ({ tabs }) =>
    tabs.some(({ id, zone }) => id === two && zone === "Pinned"),
  )
  await untilStill(`[data-select-tab="${two}"]`)
  // The interface runs in a frame, and the pages are elements of the document around it, so the
  // focus is read from the parent.
  const hasKeyboard = () => browser.run("parent.document.activeElement.localName")
  await click(`[data-select-tab="${two}"]`)
  await expect.poll(hasKeyboard, PATIENCE).toBe("controlledframe")

  // Closing a pinned tab only puts it to sleep. It keeps its id and its row, so the next click has
  // to wake it.
  await browser.send({ _tag: "CloseTab", id: two })
  await browser.until("the pinned tab asleep", ({ tabs }) => tabs.some(({ id, asleep }) => id === two && asleep))
  await click(`[data-select-tab="${two}"]`)
  await browser.until("its page", ({ tabs }) => tabs.some((tab) => tab.id === two && !tab.asleep && !tab.waking))
  await expect.poll(hasKeyboard, PATIENCE).toBe("controlledframe")
})

test("the window is moved by the room below the tabs, but by no gap between them", async () => {
  // Puts a recorder in place of parent.moveTo and plays a press, a move by 20 and a cancel at each
  // height. With rows from 200 to 320 it tries 200 to 319, and then 420. The cancel ends each
  // gesture, so none runs on into the next.
  const handles = `(() => {
    const rows = [...document.querySelectorAll(".profile-pane.active .tab-list [data-tab]")]
    const [first, last] = [rows[0].getBoundingClientRect(), rows.at(-1).getBoundingClientRect()]
    const moves = (clientY) => {
      let moved = false
      parent.moveTo = () => (moved = true)
      const target = document.elementFromPoint(100, clientY)
      for (const [type, screenX] of [["pointerdown", 0], ["pointermove", 20], ["pointercancel", 20]])
        target.dispatchEvent(new PointerEvent(type, { bubbles: true, pointerId: 1, screenX, clientY }))
      return moved
    }
    const between = Array.from({ length: last.bottom - first.top }, (_, y) => first.top + y)
    return [between.filter(moves), moves(last.bottom + 100)]
  })()`
  await expect.poll(() => browser.run(handles), PATIENCE).toEqual([[], true])
})

// Tries a point every 3 pixels along each title row, 17 below its top; a row 300 wide gives 100
// points. Those that the desktop would drag by must be exactly those outside the buttons and the
// address. If they differ, the script returns both lists, so that a failure shows where.
test("the desktop moves the window by whatever holds no control in a title row, and by nothing beneath an overlay", async () => {
  // As Chromium reads it: of all that lies at a point, the last element counts.
  const read = `(() => {
    const boxesOf = (selector) => Array.from(document.querySelectorAll(selector), (e) => e.getBoundingClientRect())
    const holds = ({ left, right, top, bottom }, [x, y]) => x >= left && x < right && y >= top && y < bottom
    const marks = [...parent.document.querySelectorAll("*")].flatMap((element) => {
      const { visibility, appRegion } = parent.getComputedStyle(element)
      return visibility === "hidden" || appRegion === "none" ? [] : { appRegion, box: element.getBoundingClientRect() }
    })
    const points = boxesOf(".title-row").flatMap(({ left, top, width }) =>
      Array.from({ length: width / 3 }, (_, count) => [left + 3 * count, top + 17]),
    )
    const marked = points.filter((point) => marks.findLast(({ box }) => holds(box, point))?.appRegion === "drag")
    const controls = boxesOf(".title-row :is(button, .address)")
    const free = points.filter((point) => !controls.some((box) => holds(box, point)))
    return marked.length === 0 ? "nothing" : String(marked) === String(free) ? "what is free" : { marked, free }
  })()`
  const expectMoved = (by: string) => expect.poll(() => browser.run(read), PATIENCE).toBe(by)
  // Kept to be put back at the end, since the loop goes through all three places.
  const { addressBar } = await browser.state()
  for (const place of ["Sidebar", "TopBar", "Unified"] as const) {
    await browser.send({ _tag: "SetAddressBar", place })
    await browser.until(place, (state) => state.addressBar === place)
    await expectMoved("what is free")
  }
  await browser.send({ _tag: "OpenPalette", mode: "NewTab" })
  await expectMoved("nothing")
  await browser.send({ _tag: "CloseOverlay" })
  await expectMoved("what is free")
  await browser.send({ _tag: "SetAddressBar", place: addressBar })
})

test("a tab can be dragged to an empty Today beneath more folders than the window shows", async () => {
  const [three, { tabs }] = [await tabOf("three"), await browser.state()]
  for (let count = 0; count < 30; count++) await browser.send({ _tag: "RunAction", id: "NewFolder" })
  // Without a folder, a pinned tab stands at the top level, which leaves Today empty and keeps the
  // tab to be dragged in view above the thirty folders.
  for (const { id } of tabs) await browser.send({ _tag: "MovePinnedTab", id, folder: null, index: 0 })
  await browser.until("no tab in Today", (state) => state.tabs.every(({ zone }) => zone === "Pinned"))
  const today = `document.querySelector(".profile-pane.active .today")`
  await browser.run(`document.querySelector(".profile-pane.active .tab-list").scrollTop = 0`)
  await untilStill(`[data-select-tab="${three}"]`)
  // Scrolls while the tab is already held, since the tab and Today don't fit into the window
  // together.
  await dragTab("three", async () => {
    await browser.run(`${today}.scrollIntoView()`)
    return middleOf(".profile-pane.active .today")
  })
  await browser.until("the tab in Today", (state) => state.tabs.some(({ zone }) => zone === "Today"))
})
