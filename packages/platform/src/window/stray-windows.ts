import type { Protocol } from "devtools-protocol"
import type { DevTools } from "../devtools.ts"
import { HOST_DOCUMENT } from "../shared/manifest.ts"
import { unlessGone } from "../unless-gone.ts"

/** What Chromium shows in windows of its own that the user asked for. */
const WANTED = /^(devtools:|chrome:\/\/print\/)/

/**
 * The developer tools have keys, menus and links that open a window of Chromium's own, with its tabs and its settings. An extension
 * can open one too, which may pass for ours. Such a window closes at once; an address of the web goes where other programs' links go.
 */
export const closeStrays = (devtools: DevTools, origin: string, openLink: (url: string) => unknown): void => {
  const { browser } = devtools
  const closed = new Set<string>()
  // Whoever else starts the app gets its host document without a number.
  const isOurs = (url: string) => url.startsWith(`${origin}/`) && url !== `${origin}${HOST_DOCUMENT}`
  const judge = ({ targetInfo }: { targetInfo: Protocol.Target.TargetInfo }) => {
    const { type, url, targetId } = targetInfo
    // A new window may have no address yet.
    if (!/^(page|app)$/.test(type) || url === "" || isOurs(url) || WANTED.test(url) || closed.has(targetId)) return
    closed.add(targetId)
    void unlessGone(browser.send("Target.closeTarget", { targetId }))
    if (/^https?:/.test(url)) openLink(url)
  }
  browser.on("Target.targetCreated", judge)
  browser.on("Target.targetInfoChanged", judge)
}
