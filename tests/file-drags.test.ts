/*
 * Carries the card of a finished download by pointer moves on a screen, first into a web page and
 * then into a separate Python program, and checks that both receive the file. The data folder is
 * filled before the browser starts, so the download is on record without one having run. The page
 * gathers drops in a global array that the test polls, while textOf gathers what the program
 * prints. dragTo opens the overlay, drags, and waits for it to go, so its calls can follow each
 * other.
 */
import { type ChildProcess, spawn, spawnSync } from "node:child_process"
import { once } from "node:events"
import { writeFileSync } from "node:fs"
import { join } from "node:path"
import { pathToFileURL } from "node:url"
import { onTestFinished, test } from "vitest"
import { missingTools, openScreen } from "../bench/keys/screen.ts"
import { DrivenBrowser, freshFolder, startSite } from "./driver.ts"
import { eventually } from "./patience.ts"

const hasTools = missingTools().length === 0 && spawnSync("python3", ["--version"]).status === 0

/**
 * A page takes drops only if the default of dragover is prevented. The closing 0 makes the
 * script's value a plain number instead of a function.
 */
const DROPPED = `globalThis.dropped = []
  ondragover = (event) => event.preventDefault()
  ondrop = async (event) => {
    event.preventDefault()
    for (const file of event.dataTransfer.files) dropped.push([file.name, await file.text()])
  }
  0`

/** What it prints after its first word. */
const textOf = (program: ChildProcess): (() => string) => {
  let text = ""
  program.stdout?.on("data", (data) => {
    text += data
  })
  return () => text.trim()
}

test.runIf(hasTools)("a download is dragged into a page and into another program", async () => {
  const [screen, folder, site] = [await openScreen(), freshFolder(), await startSite()]
  const target = spawn("python3", [join(import.meta.dirname, "drop-target.py"), "1490", "890"], { env: screen.env })
  const file = join(folder.path, "report.txt")
  writeFileSync(file, "hello")
  const download = { id: "1-0", name: "report.txt", url: "", state: "Completed", receivedBytes: 5, totalBytes: 5 }
  writeFileSync(join(folder.path, "downloads.json"), JSON.stringify([{ ...download, startedAt: 1, path: file }]))
  writeFileSync(join(folder.path, "intro.json"), '{"played":true}')
  // The first output is used up here, before textOf starts to listen, so that received holds only
  // what is printed after the drop.
  await once(target.stdout, "data")
  const received = textOf(target)
  const browser = await DrivenBrowser.startIn(screen.env, folder.path)
  onTestFinished(async () => {
    await browser.quit()
    target.kill()
    screen.close()
    site.close()
    folder.remove()
  })
  await browser.send({ _tag: "OpenTab", input: site.url("target") })
  const { activeTabId } = await browser.until("a page", ({ tabs }) => tabs.some(({ title }) => title === "Page target"))
  const tab = activeTabId ?? ""
  await browser.runInPage(tab, DROPPED)

  const dragTo = async (x: number, y: number) => {
    await browser.send({ _tag: "OpenDownloads", anchor: null, expanded: true })
    await browser.untilShown("report.txt", "Overlay")
    const place = `(({ x, y }) => [parent.screenX + x + 40, parent.screenY + y + 40])(document.querySelector(".download").getBoundingClientRect())`
    const from = (await browser.run(place, "Overlay")) as [number, number]
    await screen.xdotool("mousemove", ...from, "sleep", 0.3, "mousedown", 1, "sleep", 0.3)
    // Moves in steps, as a hand does, and ends with one slightly past the goal. From x = 100 to
    // 1000, share 0.1 gives 190, 1 gives 1000, and 1.001 gives 1000.9, rounded to 1001.
    for (const share of [0.1, 0.3, 0.6, 0.9, 1, 1.001]) {
      const [atX, atY] = [from[0] + (x - from[0]) * share, from[1] + (y - from[1]) * share]
      await screen.xdotool("mousemove", Math.round(atX), Math.round(atY), "sleep", 0.2)
    }
    await screen.xdotool("mouseup", 1)
    await browser.until("no card", ({ overlay }) => overlay === null)
  }
  await dragTo(1000, 400)
  await eventually(() => browser.runInPage(tab, "dropped"), [["report.txt", "hello"]])
  // The point lies 50 to the right of and below the 1490 and 890 that the program was started
  // with.
  await dragTo(1540, 940)
  await eventually(async () => received(), pathToFileURL(file).href)
})
