/*
 * Fills a sidebar with 1,000 saved tabs and measures it at rest, while scrolled by the wheel and
 * while a tab is dragged over it. Each measurement sends 240 steps of input, and collects frame
 * times inside the interface and its thread's processor time around them. The metrics have to be
 * enabled before the first measurement, and the drag begun before the last.
 */
import { writeFileSync } from "node:fs"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { DrivenBrowser, freshFolder, startSite } from "../tests/driver.ts"

/** Frames a second, and the interface's own work for each, while a list of 1,000 tabs is scrolled and dragged in. */

const TABS = 1000
const STEPS = 240
const MOVE = 16

const folder = freshFolder()
const site = await startSite()
const tabs = Array.from({ length: TABS }, (_, at) => ({
  url: at === 0 ? site.url("shown") : `https://site-${at}.example/page`,
  zone: at % 10 === 0 ? "Pinned" : "Today",
  title: `Page ${at}`,
  lastShown: Date.now(),
  active: at === 0 || undefined,
}))
writeFileSync(join(folder.path, "sidebar.json"), JSON.stringify(tabs))

const browser = await DrivenBrowser.start(folder.path)
const input = (method: string, parameters: object = {}) => browser.ask({ _tag: "Input", method, parameters })
const mouse = (type: string, y: number, more: object = {}) =>
  input("Input.dispatchMouseEvent", { type, x: 120, y, ...more })

/** The processor time of the interface's thread so far, in milliseconds. */
const spent = async (): Promise<number> => {
  // The metric is in seconds. If it is missing, the result is NaN rather than a believable 0.
  const { metrics } = (await input("Performance.getMetrics")) as { metrics: Array<{ name: string; value: number }> }
  return 1000 * (metrics.find(({ name }) => name === "TaskDuration")?.value ?? Number.NaN)
}

/** Sends input at the pace of a screen, without waiting for its answer, as a hand does. */
const measure = async (name: string, step: (at: number) => Promise<unknown>) => {
  // The loop of frames ends by itself once `frameTimes` is another array or undefined, so no
  // measurement adds to the next one's times.
  await browser.run(`{
    const times = (globalThis.frameTimes = [])
    const tick = (time) => globalThis.frameTimes === times && times.push(time) && requestAnimationFrame(tick)
    requestAnimationFrame(tick)
  }`)
  const before = await spent()
  const steps: Array<Promise<unknown>> = []
  for (let at = 0; at < STEPS; at++) {
    steps.push(step(at))
    await wait(1000 / 60)
  }
  await Promise.all(steps)
  const work = (await spent()) - before
  const times = (await browser.run("{ const times = frameTimes; frameTimes = undefined; times }")) as Array<number>
  // Counts the gaps between frames, not the frames: 241 times over 4,000 ms make 60 a second.
  const rate = (1000 * (times.length - 1)) / (times.at(-1)! - times[0]!)
  console.log(`${name}: ${rate.toFixed(0)} frames a second, ${(work / STEPS).toFixed(1)} ms of work for each step`)
}

await browser.untilShown("Page shown")
await wait(3000)
await input("Performance.enable", { timeDomain: "threadTicks" })

await measure("At rest", async () => {})
await measure("Scrolling", () => mouse("mouseWheel", 400, { deltaX: 0, deltaY: 40 }))
await wait(500)

/**
 * A point between two rows belongs to no tab, so a second one 4 pixels lower is tried.
 */
const id = await browser.run(`document.elementFromPoint(120, 400).closest("[data-tab]")?.dataset.tab ??
  document.elementFromPoint(120, 404).closest("[data-tab]").dataset.tab`)
const held = { button: "left", buttons: 1 }
// Chromium then hands the drag over instead of running it with the system, and the drag events
// below take its place.
await input("Input.setInterceptDrags", { enabled: true })
await mouse("mousePressed", 402, { ...held, clickCount: 1 })
await mouse("mouseMoved", 430, held)
await browser.untilShown("Drop here to add to Favorites")
const data = { items: [{ mimeType: "application/x-vesk-tab", data: id }], dragOperationsMask: MOVE }
const drag = (type: string, y: number) => input("Input.dispatchDragEvent", { type, x: 120, y, data })
await drag("dragEnter", 430)
// Jumps 17 pixels a step and wraps within 250 to 549: step 17 is at 539, step 18 at 256.
await measure("Dragging", (at) => drag("dragOver", 250 + ((at * 17) % 300)))

await browser.quit()
folder.remove()
site.close()
