import { MAX_TITLE } from "../../shared/max-title.ts"
import type {} from "./driver.ts"
import { findIcons } from "./icons.ts"

const SETTLES_MS = 20
const SHORTEST_PAUSE_MS = 125
const LONGEST_PAUSE_MS = 500

/** Only the head is watched in depth: watching everything would slow down pages that change a lot. */
const followHead = (changed: () => void): (() => boolean) => {
  const head = new MutationObserver(changed)
  const watchHead = () => {
    const target = document.head ?? document.querySelector("title")
    if (!target) return false
    head.observe(target, { subtree: true, childList: true, characterData: true, attributeFilter: ["href", "rel"] })
    changed()
    return true
  }
  const structure = new MutationObserver(() => {
    if (document.documentElement) structure.observe(document.documentElement, { childList: true })
    if (watchHead()) structure.disconnect()
  })
  if (!watchHead()) structure.observe(document, { childList: true })
  return watchHead
}

/** Tells under which title and icons the page is to be shown. */
export const reportTitleAndIcons = (): void => {
  if (window !== top) return
  const { listen, on, send } = ferrune
  let lastTitle: string | undefined
  let lastIcons = ""
  let isQueued = false
  let toldAt = Number.NEGATIVE_INFINITY
  let pause = SHORTEST_PAUSE_MS

  const tell: typeof send = (channel, payload) => {
    send(channel, payload, "latest")
    if (document.readyState === "complete") toldAt = performance.now()
  }
  const report = () => {
    isQueued = false
    const title = document.title.slice(0, MAX_TITLE)
    if (title !== lastTitle) tell("title", title)
    lastTitle = title
    if (document.readyState === "loading" && document.body === null) return
    const found = findIcons()
    if (found.join("\n") !== lastIcons) tell("icons", found)
    lastIcons = found.join("\n")
  }
  on("retell", () => {
    ;[lastTitle, lastIcons] = [undefined, ""]
    report()
  })
  // Each title or icon that is told costs a frame of the window. A page that keeps changing them waits longer and longer.
  const watchHead = followHead(() => {
    if (isQueued) return
    isQueued = true
    const wait = toldAt + pause - performance.now()
    pause = wait > 0 ? Math.min(2 * pause, LONGEST_PAUSE_MS) : SHORTEST_PAUSE_MS
    setTimeout(report, Math.max(wait, SETTLES_MS))
  })
  listen(document, "DOMContentLoaded", () => {
    watchHead()
    report()
  })
}
