import { setTimeout as wait } from "node:timers/promises"
import type { NativePage } from "../page/page.ts"

const CHECK_MS = 100
const CHECKS = 20

const watched = new WeakSet<NativePage>()
const clickedAt = new WeakMap<NativePage, number>()

export const noteClick = (page: NativePage): void => void clickedAt.set(page, performance.now())

/** A hidden page can believe for long that it has the keyboard, but the user hasn't clicked it just now. */
const hasTaken = (other: NativePage, { frame }: NativePage): boolean =>
  other.frame?.host === frame?.host &&
  other.view.isFocused &&
  !other.isShown &&
  performance.now() - (clickedAt.get(other) ?? Number.NEGATIVE_INFINITY) < CHECKS * CHECK_MS

/**
 * A click just after a page took another one's place can still reach that one. It is hidden then, but what is typed
 * goes there. Mostly nothing tells so: the page that should have the keyboard only never says that it has it.
 */
export const watchKeyboard = async (page: NativePage): Promise<void> => {
  if (watched.has(page)) return
  watched.add(page)
  for (let checks = 0; checks < CHECKS; checks++) {
    await wait(CHECK_MS, undefined, { ref: false })
    if (page.isDestroyed || !page.isShown || page.view.isFocused) break
    page.frame?.tell("fetchKeyboard", { isTaken: page.pages.all.some((other) => hasTaken(other, page)) })
  }
  watched.delete(page)
}
