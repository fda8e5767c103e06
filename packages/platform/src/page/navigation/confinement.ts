import { unlessGone } from "../answers.ts"
import type { NativePage } from "../page.ts"

/** Chromium blocks no sockets and calls by their address. Runs in the page as its text. */
const confineSockets = (host: string): void => {
  const { WebSocket } = globalThis
  for (const name of ["RTCPeerConnection", "webkitRTCPeerConnection", "WebTransport"])
    Reflect.deleteProperty(globalThis, name)
  globalThis.WebSocket = new Proxy(WebSocket, {
    construct: (target, args: [string | URL, ...ReadonlyArray<unknown>], self) => {
      if (new URL(args[0], location.href).host !== host)
        throw new DOMException("The host is out of reach", "SecurityError")
      return Reflect.construct(target, args, self) as WebSocket
    },
  })
}

/** Lets a page reach only what lies under one address, such as `http://127.0.0.1:8080/`, and keep nothing of it. */
export const confineTo = (page: NativePage, address: string): void => {
  const { pages, view } = page
  const urlPatterns = [
    { urlPattern: `${address}*`, block: false },
    { urlPattern: "*://*:*/*", block: true },
  ]
  const source = `(${confineSockets})(${JSON.stringify(new URL(address).host)})`
  const stops = [
    pages.interception.add(({ url, frameId }) =>
      url.startsWith(address) || pages.ofFrame(frameId) !== page ? undefined : { _tag: "Deny" },
    ),
    pages.on("framed", ({ page: framed, frame: { session } }) => {
      if (framed !== page) return
      void unlessGone(session.send("Network.enable", { maxTotalBufferSize: 0, maxResourceBufferSize: 0 }))
      void unlessGone(session.send("Network.setBlockedURLs", { urlPatterns }))
      void unlessGone(session.send("Network.setCacheDisabled", { cacheDisabled: true }))
      void unlessGone(session.send("Page.addScriptToEvaluateOnNewDocument", { source }))
    }),
  ]
  view.on("destroyed", () => stops.forEach((stop) => stop()))
}
