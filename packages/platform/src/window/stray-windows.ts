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
  // A new window may have no address yet. Whoever else starts the app gets its host document without a number.
  const mayBeOurs = (url: string) => url === "" || (url.startsWith(`${origin}/`) && url !== `${origin}${HOST_DOCUMENT}`)
  const judge = ({ targetInfo }: { targetInfo: Protocol.Target.TargetInfo }) => {
    const { type, url, targetId, openerId } = targetInfo
    if (!/^(page|app)$/.test(type) || WANTED.test(url) || closed.has(targetId)) return
    // What a document opened is never ours. It may show something without ever having an address.
    if (openerId === undefined && mayBeOurs(url)) return
    closed.add(targetId)
    void unlessGone(browser.send("Target.closeTarget", { targetId }))
    if (openerId === undefined && /^https?:/.test(url)) openLink(url)
  }
  browser.on("Target.targetCreated", judge)
  browser.on("Target.targetInfoChanged", judge)
}
