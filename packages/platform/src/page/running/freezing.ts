import { unlessGone } from "../../unless-gone.ts"
import type { NativePage } from "../page.ts"

const frozen = new WeakSet<NativePage>()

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
  if (page.isShown || isFrozen(page)) return
  frozen.add(page)
  setState(page, "frozen")
}

export const resume = (page: NativePage): void => {
  if (frozen.delete(page)) setState(page, "active")
}
