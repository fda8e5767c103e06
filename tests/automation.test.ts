import { capturePng, ScriptHost } from "@ferrune/platform"
import sharp from "sharp"
import { expect, test } from "vitest"
import { at, chromium, pages, requests, run, stagePages, withBody } from "./page-stage.ts"
import { eventually } from "./patience.ts"

stagePages()

const openHost = (lines: Array<object> = []) =>
  ScriptHost.open(pages, chromium.devtools, {
    call: async (tag, payload) => {
      if (tag === "fail") throw new Error("Refused")
      return { tag, payload }
    },
    onConsole: (line) => lines.push(line),
  })

test("a script calls its host, with bytes and failures intact, and is heard", async () => {
  const lines: Array<object> = []
  const host = await openHost(lines)
  const answer = await host.run(
    `(console.warn("Careful", 1), __vesk.call("echo", { bytes: new Uint8Array([0, 255]) }))`,
  )
  expect(answer).toEqual({ tag: "echo", payload: { bytes: new Uint8Array([0, 255]) } })
  await expect(host.run(`__vesk.call("fail")`)).rejects.toThrow("Refused")
  expect(lines).toEqual([{ level: "warning", message: "Careful 1" }])
})

test("a script has no way to the network", async () => {
  const host = await openHost()
  const url = JSON.stringify(at("/out"))
  const failing = (source: string) =>
    `new Promise((resolve, reject) => Object.assign(${source}, { onerror: reject, onopen: resolve, onmessage: resolve }))`
  const nested = JSON.stringify(`fetch(${url}, { mode: "no-cors" }).then(() => postMessage(1), reportError)`)
  for (const way of [
    `fetch(${url}, { mode: "no-cors" })`,
    `importScripts(${url})`,
    `import(${url})`,
    failing(`new WebSocket(${url}.replace("http", "ws"))`),
    failing(`new EventSource(${url})`),
    failing(`new Worker(URL.createObjectURL(new Blob([${nested}])))`),
  ])
    await expect(host.run(way), way).rejects.toThrow()
  expect(requests).toEqual([])
})

test("closing a host ends a script that never would", async () => {
  const host = await openHost()
  const endless = host.run("(() => { for (;;); })()").catch(() => "ended")
  host.close()
  expect(await endless).toBe("ended")
  expect(await (await openHost()).run("1 + 1")).toBe(2)
})

test("an offscreen page is drawn at its own size, keeps its pace and asks nobody", async () => {
  pages.dialogHandler = async () => "Asked"
  const offscreen = pages.create("persist:test")
  offscreen.view.drawOffscreen(1400, 2000)
  await offscreen.load(withBody(`<body style="background: blue">`))
  await run("count = 0; (function draw() { count++; requestAnimationFrame(draw) })()", offscreen)
  await eventually(() => run("count > 60", offscreen), true)
  expect(await run(`[innerWidth, document.visibilityState, prompt()]`, offscreen)).toEqual([1400, "visible", null])
  const picture = sharp(await capturePng(offscreen))
  const [{ width, height }, { dominant }] = await Promise.all([picture.metadata(), picture.stats()])
  expect([width, height, dominant.b > 200, dominant.r < 50]).toEqual([1400, 2000, true, true])
})
