/*
 * Drives a browser against two local servers: `project`, which is previewed, and `outside`, which
 * the previewed page tries to reach in several ways. Each server writes down what it is asked, and
 * the test draws its conclusions from those lists. The page reports its width to `project` only
 * after its first attempts have ended, so three reports mean that three pages have run that far.
 */
import { once } from "node:events"
import { createServer, type RequestListener, type ServerResponse } from "node:http"
import type { AddressInfo } from "node:net"
import { expect, test, vi } from "vitest"
import { DrivenBrowser, freshFolder } from "./driver.ts"
import { PATIENCE } from "./patience.ts"
import { share } from "./share.ts"

const folder = freshFolder()
let browser: DrivenBrowser

const serve = async (answer: RequestListener) => {
  const asked: Array<string> = []
  const server = createServer((request, response) => {
    asked.push(request.url ?? "")
    answer(request, response)
  })
  // With this listener, upgrades don't reach the request listener, so they are noted here.
  // Destroying the socket gives the page an `error`, one of the two events that it waits for on
  // its own socket.
  server.on("upgrade", ({ url = "" }, socket) => {
    asked.push(`socket ${url}`)
    socket.destroy()
  })
  await once(server.listen(0, "127.0.0.1"), "listening")
  // `close` alone would leave responses that are still held back, such as the pictures, open.
  return { asked, port: (server.address() as AddressInfo).port, close: () => server.close().closeAllConnections() }
}

const setUp = async () => {
  browser = await DrivenBrowser.start(folder.path)
}
const tearDown = async () => {
  await browser.quit()
  folder.remove()
}
share(setUp, tearDown)

/**
 * Resets `previewed` before it asks, so the wait can't end on the reply to an earlier call.
 */
const preview = async (port: number) => {
  await browser.run(`
    globalThis.previewed = null
    vesk.onAgency((reply) => { if (reply.id === "preview") previewed = reply })
    vesk.agency({ id: "preview", profile: "default", tab: "", scope: "", op: "Triple", text: "${port}" })`)
  await vi.waitFor(async () => expect(await browser.run("previewed")).not.toBeNull(), PATIENCE)
  return browser.run("previewed.value ?? previewed.message")
}

test("a local server is shown in three widths, whose pages reach nothing else", async () => {
  const outside = await serve((_, response) => response.end())
  const pictures: Array<ServerResponse> = []
  const project = await serve(({ url = "" }, response) => {
    if (url === "/picture") return void pictures.push(response)
    // The page has loaded only after its own try to go elsewhere.
    if (url.startsWith("/width")) setTimeout(() => pictures.shift()?.end(), 300)
    // The try at an outside WebSocket counts as ended only if the constructor throws: the promise
    // around it never resolves, so a socket that merely failed later would keep `/width/` from
    // being fetched.
    response.setHeader("content-type", "text/html").end(
      url === "/"
        ? `<title>Project</title><img src="/picture"><script type="module">
          const outside = "//127.0.0.1:${outside.port}/"
          const ended = (target, ...names) => new Promise((resolve) => names.forEach((name) => target.addEventListener(name, resolve)))
          const image = Object.assign(new Image(), { src: outside + "image" })
          const frame = Object.assign(document.createElement("iframe"), { src: outside + "frame" })
          const framed = Promise.race([ended(frame, "load"), new Promise((resolve) => setTimeout(resolve, 500))])
          document.body.append(frame)
          await Promise.all([
            fetch(outside + "fetch", { mode: "no-cors" }).catch(() => {}),
            ended(image, "load", "error"),
            new Promise(() => new WebSocket("ws:" + outside + "socket")).catch(() => {}),
            ended(new WebSocket("ws://" + location.host + "/own"), "error", "open"),
            framed,
          ])
          await fetch("/width/" + innerWidth)
          location.href = outside + "page"
        </script>`
        : "",
    )
  })
  expect(await preview(project.port)).toBe("Trois aperçus ouverts.")
  // `/width/` has seven characters, so `/width/768` gives 768.
  const widths = () => project.asked.filter((url) => url.startsWith("/width")).map((url) => Number(url.slice(7)))
  await vi.waitFor(() => expect(widths()).toHaveLength(3), PATIENCE)
  for (const width of [1280, 768, 390]) expect(widths().some((shown) => Math.abs(shown - width) < 8)).toBe(true)
  expect(project.asked.filter((url) => url === "socket /own")).toHaveLength(3)
  expect(outside.asked).toEqual([])
  project.close()
  outside.close()
  // The port has just been given up, so the same request now brings a refusal.
  expect(await preview(project.port)).toBe("Serveur local indisponible.")
})
