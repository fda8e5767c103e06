import { EventEmitter, once } from "node:events"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"

/** When a page had loaded, was first drawn and was drawn again after it was hidden; how long a key took to reach it. */
export type Report = "loaded" | "drawn" | "shown" | "typed"

const REPORTS_WITHIN_MS = 90_000

const ICON = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 2 2"><circle cx="1" cy="1" r="1" fill="teal"/></svg>'

const framesOf = (count: number, port: number | undefined): string =>
  Array.from({ length: count }, (_, at) => `<iframe src="http://frame-${at}.localhost:${port}/"></iframe>`).join("")

const pageOf = (
  name: string,
  frames = "",
): string => `<!doctype html><title>${name}</title><link rel="icon" href="/icon.svg">
<h1>A small page</h1><p>${"Some words to read. ".repeat(40)}</p><textarea autofocus></textarea>${frames}
<script>
  const tell = (what, value) => navigator.sendBeacon("/" + what + "?" + value)
  const now = () => performance.timeOrigin + performance.now()
  addEventListener("load", () => tell("loaded", now()))
  new PerformanceObserver((list) => {
    const [entry] = list.getEntriesByName("first-contentful-paint")
    if (entry) tell("drawn", performance.timeOrigin + entry.startTime)
  }).observe({ type: "paint", buffered: true })
  document.addEventListener("visibilitychange", () => {
    document.querySelector("textarea").focus()
    // The second callback comes when the first frame has been handed over.
    if (!document.hidden) requestAnimationFrame(() => requestAnimationFrame(() => tell("shown", now())))
  })
  let pressedAt
  addEventListener("keydown", ({ timeStamp }) => { pressedAt = timeStamp })
  addEventListener("input", () => tell("typed", performance.now() - pressedAt))
</script>`

/** Small pages that tell what happens to them. Each number is a site of its own, and so gets a process of its own. */
export const startSite = async () => {
  const reports = new EventEmitter()
  const server = createServer(({ url = "/", headers, socket }, response) => {
    const [name = ""] = (headers.host ?? "").split(":")
    const [what, value] = url.slice(1).split("?")
    if (value !== undefined) reports.emit(`${name} ${what}`, Number(value))
    if (what === "icon.svg") response.writeHead(200, { "content-type": "image/svg+xml" }).end(ICON)
    else if (what?.startsWith("framed-")) {
      const frames = framesOf(Number(what.slice("framed-".length)), socket.localPort)
      response.writeHead(200, { "content-type": "text/html" }).end(pageOf(name, frames))
    } else if (what === "") response.writeHead(200, { "content-type": "text/html" }).end(pageOf(name))
    else response.writeHead(204).end()
  })
  await once(server.listen(0, "127.0.0.1"), "listening")
  const { port } = server.address() as AddressInfo
  const nameOf = (page: number) => `site-${page}.localhost`
  return {
    /** With frames of as many other sites. */
    url: (page: number, frames = 0) => `http://${nameOf(page)}:${port}/${frames > 0 ? `framed-${frames}` : ""}`,
    next: async (page: number, report: Report): Promise<number> => {
      const signal = AbortSignal.timeout(REPORTS_WITHIN_MS)
      const [value] = await once(reports, `${nameOf(page)} ${report}`, { signal }).catch((cause) => {
        throw new Error(`Page ${page} never told that it was ${report}`, { cause })
      })
      return value
    },
    close: () => server.close().closeAllConnections(),
  }
}

export type Site = Awaited<ReturnType<typeof startSite>>
