import { unlessGone } from "./answers.ts"
import type { NativePage } from "./page.ts"

/** Lets a page reach one host alone, such as `127.0.0.1:8080`, and no other by any road. */
export const confineTo = (page: NativePage, host: string): void => {
  const urlPatterns = [
    { urlPattern: `http://${host}/*`, block: false },
    { urlPattern: `ws://${host}/*`, block: false },
    { urlPattern: "*://*:*/*", block: true },
  ]
  const stop = page.pages.on("framed", ({ page: framed, frame }) => {
    if (framed !== page) return
    void unlessGone(frame.session.send("Network.enable", { maxTotalBufferSize: 0, maxResourceBufferSize: 0 }))
    void unlessGone(frame.session.send("Network.setBlockedURLs", { urlPatterns }))
  })
  page.view.on("destroyed", stop)
}
