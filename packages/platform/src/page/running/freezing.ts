import { unlessGone } from "../../unless-gone.ts"
import type { NativePage } from "../page.ts"
import { runIsolated } from "../scripts/frame-scripts.ts"
import { DRIVER_WORLD } from "../scripts/page-scripts.ts"

const frozen = new WeakSet<NativePage>()

/** Whether it goes on asking its server for something, as it does while it sends a large file in pieces. */
const WORKS = `new Promise((resolve) => {
  const observer = new PerformanceObserver((list) => {
    if (list.getEntries().some(({ initiatorType }) => /^(fetch|xmlhttprequest)$/.test(initiatorType))) end(true)
  })
  const end = (works) => {
    observer.disconnect()
    resolve(works)
  }
  observer.observe({ type: "resource" })
  setTimeout(end, 30_000, false)
})`

const setState = (page: NativePage, state: "frozen" | "active"): void => {
  if (page.frame) void unlessGone(page.frame.session.send("Page.setWebLifecycleState", { state }))
}

/** Showing a page wakes it. */
export const isFrozen = (page: NativePage): boolean => {
  if (page.isShown) frozen.delete(page)
  return frozen.has(page)
}

/** Stops everything that runs in a hidden page. One on screen would stay blank afterwards. */
export const freeze = (page: NativePage): void => {
  if (page.frame === undefined || page.isShown || isFrozen(page)) return
  frozen.add(page)
  void unlessGone(runIsolated(page.frame.tree.main, DRIVER_WORLD, WORKS, 0)).then((works) => {
    if (works === false && isFrozen(page)) setState(page, "frozen")
  })
}

export const resume = (page: NativePage): void => {
  if (frozen.delete(page)) setState(page, "active")
}
