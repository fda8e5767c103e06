import { once } from "node:events"
import { createServer, type ServerResponse } from "node:http"
import type { AddressInfo } from "node:net"

const PAGE = `<!doctype html><title>Page shown</title><p id="text">Text</p>
<script>(async () => { for (;;) eval(await (await fetch("/order")).text()) })()</script>`

/** A page of one text that runs what it is told, in any browser and with nothing attached to it. */
export const startObeyingPage = async () => {
  let asking = Promise.withResolvers<ServerResponse>()
  const server = createServer(({ url }, response) => {
    if (url === "/order") asking.resolve(response)
    else response.setHeader("content-type", "text/html").end(PAGE)
  })
  await once(server.listen(0, "127.0.0.1"), "listening")
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`,
    run: async (code: string) => {
      const response = await asking.promise
      asking = Promise.withResolvers()
      response.end(code)
      await asking.promise
    },
    close: () => server.close().closeAllConnections(),
  }
}
