/*
 * Checks that zooming a page and zooming the window around it stay apart, by sending input to a
 * driven browser and reading widths, pixel ratios and the browser's own state. The first three
 * tests use the browser and the site from the set-up, and the zoom belongs to the site, so a test
 * that needs an exact value resets it first. The last test starts a browser of its own on a
 * separate screen, because its keys are pressed from outside the browser, and it's skipped where
 * the tools for that are missing.
 */
import { setTimeout as wait } from "node:timers/promises"
import { expect, onTestFinished, test, vi } from "vitest"
import { missingTools, openScreen } from "../bench/keys/screen.ts"
import { TO_CHROMIUM } from "../packages/platform/src/shared/keyboard/signs.ts"
import { DrivenBrowser, freshFolder, startSite } from "./driver.ts"
import { eventually, PATIENCE } from "./patience.ts"
import { share } from "./share.ts"
import { userOf } from "./user.ts"

const folder = freshFolder()
let browser: DrivenBrowser
let site: Awaited<ReturnType<typeof startSite>>
/**
 * Takes a function, because `browser` is assigned only in the set-up, after this line has run.
 */
const { press, click } = userOf(() => browser)

const setUp = async () => {
  site = await startSite()
  browser = await DrivenBrowser.start(folder.path)
  await browser.send({ _tag: "OpenTab", input: site.url("one") })
  await browser.until("a page", ({ tabs }) => tabs.some(({ title }) => title === "Page one"))
}
const tearDown = async () => {
  await browser.quit()
  site.close()
  folder.remove()
}
share(setUp, tearDown)

/**
 * Looks up the active tab at each call, so the code runs in whichever page is shown by then.
 */
const inPage = async (code: string) => browser.runInPage((await browser.state()).activeTabId ?? "", code)
const shownZoom = async () => {
  // This `site` is the state's entry for the shown site and hides the test server of the same
  // name. Both values are percentages, or undefined where there is none.
  const { site, toast } = await browser.state()
  return [site?.zoom, toast?.zoom]
}

test("the wheel zooms a page by the same steps as the keys, with the same toast", async () => {
  // Clicks again until the page has the focus, since the keys that follow must reach it.
  await eventually(() => click(900, 500).then(() => inPage("document.hasFocus()")), true)
  const turn = async (deltaY: number) => {
    const control = { key: "Control", code: "ControlLeft", modifiers: 2 }
    await browser.ask({
      _tag: "Input",
      method: "Input.dispatchKeyEvent",
      parameters: { ...control, type: "rawKeyDown" },
    })
    // The page listens for the wheel only from then on, and is sent the next frame sooner than what comes after that.
    await inPage("new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))")
    // The modifier is repeated here, because each event sent this way carries its own.
    const parameters = { type: "mouseWheel", x: 900, y: 500, deltaX: 0, deltaY, modifiers: 2 }
    await browser.ask({ _tag: "Input", method: "Input.dispatchMouseEvent", parameters })
  }
  await press("Ctrl+=")
  await eventually(shownZoom, [110, 110])
  // A negative turn zooms in: from the 110 set by the key to 120 and 130, then one step back to
  // 120. Each step is awaited before the next turn.
  for (const [deltaY, percent] of [
    [-120, 120],
    [-120, 130],
    [120, 120],
  ] as const) {
    await turn(deltaY)
    await eventually(shownZoom, [percent, percent])
  }
  // Checks the page itself and not just the state. Rounding removes the small error of a ratio
  // such as 1.2.
  await eventually(async () => Math.round(Number(await inPage("devicePixelRatio")) * 100), 120)
})

const ZOOM_IN = { type: "rawKeyDown", modifiers: 2, windowsVirtualKeyCode: 187, nativeVirtualKeyCode: 1 }
const SETTLES_MS = 500

test("a page keeps its zoom and the window its one place in history, however many pages come and go", async () => {
  // Kept, because each page opened in the loop becomes the active one.
  const shown = (await browser.state()).activeTabId ?? ""
  await browser.send({ _tag: "ZoomSite", direction: "In" })
  await eventually(async () => Number(await inPage("devicePixelRatio")) > 1, true)
  const width = () => browser.runInPage(shown, "innerWidth")
  const places = async () => {
    const history = await browser.ask({ _tag: "Input", method: "Page.getNavigationHistory", parameters: {} })
    return (history as { readonly entries: ReadonlyArray<{ readonly id: number }> }).entries.map(({ id }) => id)
  }
  // Taken after the zoom has reached the page, so that the width is that of the zoomed page.
  const [first, zoomed] = [await places(), await width()]
  for (let times = 0; times < 25; times++) {
    const name = `passing-${times}`
    await browser.send({ _tag: "OpenTab", input: site.url(name) })
    const { activeTabId } = await browser.until(name, ({ tabs }) => tabs.some(({ title }) => title === `Page ${name}`))
    await browser.send({ _tag: "RemoveTab", id: activeTabId! })
  }
  // One entry with another id than at first: the window's place was replaced rather than added to.
  // An unchanged history would not pass.
  await eventually(async () => (await places()).length === 1 && (await places())[0] !== first[0], true)
  // A page's inner width is counted in CSS pixels and shrinks as the zoom grows, so in a window of
  // the same size an equal width means an equal zoom.
  expect(await width()).toBe(zoomed)
})

/** Gives what the widths of the window's content were until it had its size again. */
const widthsDuring = async (driven: DrivenBrowser, act: () => Promise<unknown>): Promise<ReadonlyArray<number>> => {
  const width = await driven.run("parent.innerWidth")
  // The 1 at the end makes the result a plain number instead of the function just assigned.
  await driven.run("parent.widths = []; parent.onresize = () => parent.widths.push(parent.innerWidth); 1")
  await act()
  // Gives the resizing time to begin. Otherwise the check below could pass before the width has
  // changed at all.
  await wait(SETTLES_MS)
  await eventually(() => driven.run("parent.innerWidth"), width)
  return (await driven.run("parent.widths")) as ReadonlyArray<number>
}

test("a window that Chromium zooms by a key which no document hears gets its size back, and the page keeps its zoom", async () => {
  // Reset and one step in give 110 % whatever zoom was left before.
  await browser.send({ _tag: "ZoomSite", direction: "Reset" })
  await browser.send({ _tag: "ZoomSite", direction: "In" })
  const pageZoom = async () => Number(await inPage("devicePixelRatio")).toFixed(1)
  await eventually(pageZoom, "1.1")
  const parameters = { ...ZOOM_IN, key: TO_CHROMIUM }
  const zoomIn = () => browser.ask({ _tag: "Input", method: "Input.dispatchKeyEvent", parameters })
  // The list must not be empty: it proves that the key did zoom the window for a moment, so that
  // getting the size back means something.
  expect(await widthsDuring(browser, zoomIn)).not.toEqual([])
  await eventually(pageZoom, "1.1")
})

test.runIf(missingTools().length === 0)("Chromium's print preview leaves the window beneath it alone", async () => {
  const screen = await openScreen()
  const folder = freshFolder()
  const seen = await DrivenBrowser.startIn(screen.env, folder.path)
  // Registered before the first check, so it also runs when one fails. The browser quits before
  // its screen and its folder go.
  onTestFinished(async () => {
    await seen.quit()
    screen.close()
    folder.remove()
  })
  const shows = async (address: string) => {
    const answer = await seen.ask({ _tag: "Input", method: "Target.getTargets", parameters: {} })
    return (answer as { targetInfos: ReadonlyArray<{ url: string }> }).targetInfos.some(({ url }) =>
      url.startsWith(address),
    )
  }
  await seen.send({ _tag: "OpenTab", input: site.url("paper") })
  const { activeTabId } = await seen.until("a page", ({ tabs }) => tabs.some(({ title }) => title === "Page paper"))
  // `print` holds up the script while the preview is open. Started from a timer, it lets this call
  // return first.
  await seen.runInPage(activeTabId ?? "", "void setTimeout(print)")
  await eventually(() => shows("chrome://print"), true)
  // Before its document is there, the window is only set back.
  const zoomIn = () => screen.xdotool("key", "ctrl+plus")
  // The key is pressed anew at each try, until a press changes no width at all.
  await vi.waitFor(async () => expect(await widthsDuring(seen, zoomIn)).toEqual([]), PATIENCE)
  await screen.xdotool("key", "F12")
  // That nothing opens can't be polled for, so the test waits a fixed time before it looks for
  // developer tools.
  await wait(SETTLES_MS)
  expect([await shows("chrome://print"), await shows("devtools:")]).toEqual([true, false])
})
