import { once } from "node:events"
import { createServer, type ServerResponse } from "node:http"
import type { AddressInfo } from "node:net"

/** How a page behaves while the user types elsewhere. Each rests once it is hidden. */
const MANNERS = {
  loads: "",
  navigates: `setTimeout(() => document.hidden || location.replace("/again" + Math.random()), 300)`,
  hangs: `setInterval(() => { for (const end = Date.now() + 250; !document.hidden && Date.now() < end; ); }, 400)`,
} as const
type Manner = keyof typeof MANNERS
export const ALL_MANNERS = Object.keys(MANNERS) as ReadonlyArray<Manner>

const LOADS_MS = 3_000

const pageOf = (manner: Manner): string => `<!doctype html><title>${manner}</title>
  <script>addEventListener("keydown", ({ key, ctrlKey }) => {
    if (!ctrlKey && (key.length === 1 || key === "Enter")) navigator.sendBeacon("/heard", key)
  }, true)
  ${MANNERS[manner]}</script>
  <textarea autofocus></textarea>`

/** Every name below `localhost` leads here, and every path. */
export const openHostileSite = async () => {
  let heard = ""
  let manner: Manner = "loads"
  let arrived = Promise.withResolvers<string>()
  const show = (response: ServerResponse) => {
    response.writeHead(200, { "content-type": "text/html" }).write(pageOf(manner))
    if (manner === "loads") setTimeout(() => response.end("<p>The end"), LOADS_MS)
    else response.end()
  }
  const server = createServer((request, response) => {
    const { method, url = "", headers } = request
    if (method === "POST") {
      response.end()
      request.on("data", (key) => {
        heard += key
      })
    } else if (url === "/favicon.ico") response.writeHead(404).end()
    else {
      show(response)
      if (!url.startsWith("/again")) arrived.resolve(`${headers.host}${url}`)
    }
  })
  await once(server.listen(0, "127.0.0.1"), "listening")
  const { port } = server.address() as AddressInfo
  return {
    port,
    /** What pages have heard until now. */
    heard: () => heard,
    /** The next page that is asked for behaves so. */
    expect: (next: Manner): void => {
      manner = next
      arrived = Promise.withResolvers()
    },
    /** Gives the address by which it is asked for. */
    arrived: (): Promise<string> => arrived.promise,
    close: () => server.close().closeAllConnections(),
  }
}

export type Site = Awaited<ReturnType<typeof openHostileSite>>
