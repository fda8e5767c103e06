import type { Protocol } from "devtools-protocol"
import type { DevTools } from "../devtools.ts"
import { unlessGone } from "../page/answers.ts"

/** What Chromium shows in tabs of its own. Its print preview isn't in a tab. */
const STRAY = /^(chrome(-\w+)?:\/\/(?!print)|https?:|view-source:)/

/**
 * The developer tools have keys, menus and links that open a window of Chromium's own, with its tabs and its settings. Such a
 * window closes at once; an address of the web goes where other programs' links go.
 */
export const closeStrays = (devtools: DevTools, openLink: (url: string) => void): void => {
  const { browser } = devtools
  const closed = new Set<string>()
  const judge = ({ targetInfo: { type, url, targetId } }: { targetInfo: Protocol.Target.TargetInfo }) => {
    if (type !== "page" || !STRAY.test(url) || closed.has(targetId)) return
    closed.add(targetId)
    void unlessGone(browser.send("Target.closeTarget", { targetId }))
    if (/^https?:/.test(url)) openLink(url)
  }
  browser.on("Target.targetCreated", judge)
  browser.on("Target.targetInfoChanged", judge)
}
