/*
 * Opens one page, turns on agent control and asks for styled screenshots through the control
 * client. Each look is timed three times, then the flat one is repeated while the memory of the
 * whole process tree is printed at intervals. The memory is read from `/proc`, so this part needs
 * Linux.
 */
import { existsSync, readdirSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { ControlClient } from "../tests/control-client.ts"
import { DrivenBrowser, freshFolder, startSite } from "../tests/driver.ts"

/** Shots of a tab to share, flat and in space, and the memory of all processes over many of them. */

const FLAT_GOAL_MS = 1000
const TIMED = 3
const MANY = Number(process.env.FERRUNE_SHOTS ?? 100)
const CANVAS = { canvas: "1600x900", scale: 1, format: "png" }
const LOOKS = {
  flat: CANVAS,
  "flat, twice as fine": { ...CANVAS, scale: 2 },
  "tilted, through a lens": { ...CANVAS, tilt: "left" },
  "on a laptop": { ...CANVAS, frame: "laptop" },
}

const folder = freshFolder()
const site = await startSite()
const browser = await DrivenBrowser.start(folder.path)
await browser.send({ _tag: "OpenTab", input: site.url("shown") })
await browser.until("the page", (state) => state.tabs.some(({ title }) => title === "Page shown"))
await browser.send({ _tag: "RunAction", id: "ToggleAgentControl" })
// The client connects through this folder, so the file has to be there first.
while (!existsSync(join(folder.path, "control.json"))) await wait(100)
const agent = await ControlClient.connect(folder.path)

const shoot = async (look: object): Promise<number> => {
  const start = performance.now()
  const answer = await agent.ask<{ readonly image: string } | string>("screenshot_styled", look)
  // An answer that is plain text carries no image and is treated as an error.
  if (typeof answer === "string") throw new Error(answer)
  return performance.now() - start
}

for (const [name, look] of Object.entries(LOOKS)) {
  const times: Array<number> = []
  for (let nth = 0; nth < TIMED; nth++) times.push(await shoot(look))
  const [best, median] = [Math.min(...times), times.toSorted((a, b) => a - b)[Math.floor(TIMED / 2)]!]
  const goal = name === "flat" ? `, the goal is ${FLAT_GOAL_MS} ms` : ""
  console.log(`A shot ${name} takes ${Math.round(median)} ms (at best ${Math.round(best)} ms${goal})`)
}

/** Of this process and all that it started, each page shared with others counted by its part, in megabytes. */
const memory = (): number => {
  const processes = readdirSync("/proc").filter((name) => /^\d+$/.test(name))
  const parents = new Map<string, string>()
  for (const id of processes) {
    try {
      // A process name may hold spaces and brackets, so fields are counted after the last `) `:
      // `812 (Web Content) S 790` gives the parent 790. A process may end before it is read, and
      // is then left out.
      parents.set(id, readFileSync(`/proc/${id}/stat`, "utf8").split(") ").at(-1)!.split(" ")[1]!)
    } catch {}
  }
  // Climbs from parent to parent until it meets this process, or an id that isn't in the list.
  const isOurs = (id: string | undefined): boolean =>
    id !== undefined && (id === String(process.pid) || isOurs(parents.get(id)))
  const kilobytes = processes.filter(isOurs).map((id) => {
    try {
      return Number(/^Pss:\s+(\d+)/m.exec(readFileSync(`/proc/${id}/smaps_rollup`, "utf8"))?.[1] ?? 0)
    } catch {
      return 0
    }
  })
  return Math.round(kilobytes.reduce((sum, size) => sum + size, 0) / 1024)
}

for (let nth = 0; nth <= MANY; nth++) {
  // With 100 shots this prints at 0, 20, 40, 60, 80 and 100, each time before the next shot is
  // taken.
  if (nth % Math.ceil(MANY / 5) === 0) console.log(`After ${nth} more shots all processes take ${memory()} MB`)
  await shoot(CANVAS)
}

await browser.quit()
folder.remove()
site.close()
process.exit(0)
