import { writeFileSync } from "node:fs"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { DrivenBrowser, freshFolder, startSite } from "../tests/driver.ts"
import { userOf } from "../tests/user.ts"

/** From a key in the command bar to its drawn results, with 1,000 tabs and 1,000 visits. */

const COUNT = 1000
const GOAL_MS = 16
const PAUSE_MS = 100
const WORDS = "annual report design review invoice garden recipe travel notes release planning market weather".split(
  " ",
)
const QUERIES = ["release notes", "garden-7.example/travel", "reload", "a r d", "nothing like it", "market weather 12"]

const pageAt = (at: number) => {
  const words = [1, 3, 7, 11, 29].map((step) => WORDS[Math.floor(at / step + step) % WORDS.length])
  return {
    url: `https://www.${words[0]}-${at % 200}.example/${words.join("/")}?session=${at * 7919}`,
    title: `${words.join(" ")} – ${at}`,
    favicon: null,
  }
}

const folder = freshFolder()
const site = await startSite()
const save = (name: string, entry: (at: number) => object) =>
  writeFileSync(join(folder.path, name), JSON.stringify(Array.from({ length: COUNT }, (_, at) => entry(at))))
save("sidebar.json", (at) => ({
  ...pageAt(at),
  ...(at === 0 && { url: site.url("shown"), active: true }),
  zone: "Today",
  lastShown: Date.now(),
}))
save("history.json", (at) => ({ ...pageAt(COUNT + at), lastVisit: Date.now() - at, visits: 1 + (at % 5) }))

/** Until the frame that shows the key is painted, the wait for that frame included. */
const STOPWATCH = `times = []
  addEventListener("keydown", ({ timeStamp }) => { pressed = timeStamp }, true)
  addEventListener("input", () => {
    const from = pressed
    requestAnimationFrame(() => {
      scheduler.postTask(() => times.push(performance.now() - from), { priority: "user-blocking" })
    })
  })`

const browser = await DrivenBrowser.start(folder.path)
const { press, type } = userOf(() => browser)
const { tabs } = await browser.until("the page", (state) => state.tabs.some(({ title }) => title === "Page shown"))
if (tabs.length !== COUNT) throw new Error(`Only ${tabs.length} tabs came back`)
await wait(3000)
await browser.run(STOPWATCH, "Overlay")

for (const [nth, query] of QUERIES.entries()) {
  await browser.send({ _tag: "OpenPalette", mode: "NewTab" })
  await browser.untilShown("Suggestions", "Overlay")
  await wait(400)
  for (const key of query) await type(key).then(() => wait(PAUSE_MS))
  if (nth === 0) await browser.untilShown("History", "Overlay")
  await press("Escape")
  await wait(400)
}

const times = (await browser.run("times", "Overlay")) as ReadonlyArray<number>
const sorted = times.toSorted((a, b) => a - b)
const share = (part: number) => sorted[Math.floor((sorted.length - 1) * part)]!.toFixed(1)
const spread = `${share(0.5)} ms (95 %: ${share(0.95)} ms, first key: ${times[0]!.toFixed(1)} ms)`
const late = times.filter((time) => time >= GOAL_MS).length
console.log(`Each of ${times.length} keys is drawn after ${spread}; ${late} miss the goal of ${GOAL_MS} ms`)

await browser.quit()
folder.remove()
site.close()
