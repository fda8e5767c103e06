/*
 * Measures how long a shortcut takes to open the command bar while an extension's page floods its
 * worker with huge messages. One browser is started for the file, the page is opened in a tab, and
 * the test then repeats opening and closing the bar.
 */
import { setTimeout } from "node:timers/promises"
import { expect, test } from "vitest"
import { DrivenBrowser, freshFolder } from "./driver.ts"
import { placeExtension } from "./extension-files.ts"
import { share } from "./share.ts"

const folder = freshFolder()
let browser: DrivenBrowser

/**
 * Four loops each send 20 million characters and send again as soon as an attempt ends, whether it
 * succeeded or failed, so the load lasts for the whole test.
 */
const setUp = async () => {
  placeExtension(
    folder.path,
    "abcdefghijklmnopabcdefghijklmnop",
    { name: "Heavy", background: { service_worker: "worker.js" } },
    {
      "worker.js": "chrome.runtime.onMessage.addListener((_, __, respond) => respond())",
      "page.html": `<title>Sending</title><script src="page.js"></script>`,
      "page.js": `const heavy = "a".repeat(2e7)
        const send = () => chrome.runtime.sendMessage(heavy).then(send, send)
        for (let i = 0; i < 4; i++) send()`,
    },
  )
  browser = await DrivenBrowser.start(folder.path)
}
const tearDown = async () => {
  await browser.quit()
  folder.remove()
}
share(setUp, tearDown)

test("the user's shortcuts don't wait for what an extension sends", async () => {
  const { extensions } = await browser.until("it", (state) => state.extensions.length === 1)
  await browser.send({ _tag: "OpenTab", input: `${extensions[0]?.origin}/page.html` })
  await browser.until("its page", ({ tabs }) => tabs[0]?.title === "Sending")
  const waits: Array<number> = []
  for (let tries = 0; tries < 10; tries++) {
    await setTimeout(500)
    const since = performance.now()
    await browser.ask({ _tag: "HelperKey", keys: "Ctrl+T" })
    await browser.until("the command bar", ({ overlay }) => overlay?._tag === "Palette")
    waits.push(performance.now() - since)
    await browser.send({ _tag: "CloseOverlay" })
    // The next round must not find the bar of this one still open, or its wait would come out as
    // almost nothing.
    await browser.until("the page alone", ({ overlay }) => overlay === null)
  }
  // The slowest of the ten rounds counts, so a single long stall is enough to fail.
  expect(Math.max(...waits)).toBeLessThan(5_000)
})
