/*
 * Confines a page on two levels: a decider denies its document requests to other addresses, and
 * each frame, once announced, gets blocked URLs, no cache and a script for sockets. Both listeners
 * last until the view is destroyed.
 */
import { callOf } from "../../script-call.ts"
import { unlessGone } from "../../unless-gone.ts"
import type { NativePage } from "../page.ts"
import { SOCKETS_SCRIPT } from "../scripts/document-scripts.ts"

/** Lets a page reach only what lies under one address, such as `http://127.0.0.1:8080/`, and keep nothing of it. */
export const confineTo = (page: NativePage, address: string): void => {
  const { pages, view } = page
  const urlPatterns = [
    { urlPattern: `${address}*`, block: false },
    { urlPattern: "*://*:*/*", block: true },
  ]
  const source = callOf(SOCKETS_SCRIPT, "confineSockets", new URL(address).host)
  // The prefix test relies on the address's closing slash: without it, an address with port 80
  // would also admit port 8080.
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
