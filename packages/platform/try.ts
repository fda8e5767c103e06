// Starts Chromium, opens a window with a page in it and takes its picture: node try.ts [address] [picture.png]
import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { startChromium } from "./src/chromium/chromium.ts"
import { HostDocument } from "./src/host/host-document.ts"

const [address = "data:text/html,<title>Hello</title><h1>A real page</h1>", picture = join(tmpdir(), "ferrune-try.png")] = process.argv.slice(2)
const profileFolder = mkdtempSync(join(tmpdir(), "ferrune-try-"))
console.time("started")
const chromium = await startChromium({ profileFolder, interfaceFiles: profileFolder })
console.timeEnd("started")
console.time("window")
const host = await HostDocument.open(chromium, { width: 1200, height: 800 })
console.timeEnd("window")
await host.call("views.place", [{ id: "page", bounds: { x: 200, y: 8, width: 900, height: 700 }, visible: true }])
await host.session.send("Runtime.evaluate", {
  expression: `import("/host/frames.ts").then(({ addView }) => {
    const frame = Object.assign(document.createElement("controlledframe"), { partition: "persist:try", src: "about:blank" })
    addView("page", frame)
    return new Promise((loaded) => frame.addEventListener("loadstop", loaded, { once: true }))
  })`,
  awaitPromise: true,
})
const { targetInfos } = await chromium.devtools.browser.send("Target.getTargets", { filter: [{ type: "webview" }] })
const page = await chromium.devtools.attach(targetInfos[0]!.targetId)
await page.send("Page.enable")
const loaded = new Promise<void>((resolve) => page.on("Page.loadEventFired", () => resolve()))
await page.send("Page.navigate", { url: address })
await loaded
const { data } = await host.session.send("Page.captureScreenshot", { format: "png" })
writeFileSync(picture, Buffer.from(data, "base64"))
console.log(`The window is in ${picture}`)
await chromium.stop()
rmSync(profileFolder, { recursive: true, force: true, maxRetries: 5 })
