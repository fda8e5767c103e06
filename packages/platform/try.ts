// Starts Chromium, opens a window with a page in it and takes its picture: node try.ts [address] [picture.png]
import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { type HostDocument, startChromium, Windows } from "./src/index.ts"

const [
  address = "data:text/html,<title>Hello</title><h1>A real page</h1>",
  picture = join(tmpdir(), "ferrune-try.png"),
] = process.argv.slice(2)
/**
 * Each run gets a fresh folder, so no state of an earlier run can affect the picture.
 */
const profileFolder = mkdtempSync(join(tmpdir(), "ferrune-try-"))
const chromium = await startChromium({ profileFolder, interfaceFiles: profileFolder })
const windows = new Windows(chromium)
const window = windows.createWindow({ width: 1200, height: 800 })
window.show()
const view = windows.createView()
view.setBounds({ x: 200, y: 8, width: 900, height: 700 })
view.setBorderRadius(10)
window.addView(view)

/**
 * The listener is added in the same synchronous run that creates the view, so an event that comes
 * in a later turn isn't missed.
 */
const host = await new Promise<HostDocument>((resolve) => view.on("hosted", resolve))
// The expression's promise settles at the frame's "loadstop", and awaitPromise holds this call
// until then. The lookup below relies on it: the frame must exist before its target can be listed.
await host.session.send("Runtime.evaluate", {
  expression: `import("/host/frames.ts").then(({ addView }) => {
    const frame = Object.assign(document.createElement("controlledframe"), { partition: "persist:try", src: "about:blank" })
    addView(${view.id}, frame)
    return new Promise((loaded) => frame.addEventListener("loadstop", loaded, { once: true }))
  })`,
  awaitPromise: true,
})
const { targetInfos } = await chromium.devtools.browser.send("Target.getTargets", { filter: [{ type: "webview" }] })
const page = await chromium.devtools.attach(targetInfos[0]!.targetId)
// Chromium sends events of the Page domain only once it is enabled.
await page.send("Page.enable")
/**
 * The wait is set up before the navigation starts; added afterwards, it could miss the load event
 * of a quick page and hang.
 */
const loaded = new Promise<void>((resolve) => page.on("Page.loadEventFired", () => resolve()))
await page.send("Page.navigate", { url: address })
await loaded

const { data } = await host.session.send("Page.captureScreenshot", { format: "png" })
writeFileSync(picture, Buffer.from(data, "base64"))
console.log(`The window is in ${picture}`)
await chromium.stop()
// Chromium has to be stopped first, as a running browser keeps writing to its profile.
rmSync(profileFolder, { recursive: true, force: true, maxRetries: 5 })
