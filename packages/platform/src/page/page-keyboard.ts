import { setTimeout as wait } from "node:timers/promises"
import type { NativePage } from "./page.ts"

const CHECK_MS = 100
const CHECKS = 10

const watched = new WeakSet<NativePage>()

/**
 * A click just after a page took another one's place can still reach that one. Nobody sees it then, but what is typed goes
 * there. Nothing tells so: the page that should have the keyboard only never says that it has it.
 */
export const watchKeyboard = async (page: NativePage): Promise<void> => {
  if (watched.has(page)) return
  watched.add(page)
  for (let checks = 0; checks < CHECKS; checks++) {
    await wait(CHECK_MS, undefined, { ref: false })
    if (page.isDestroyed || !page.isShown || page.view.isFocused) break
    page.frame?.tell("fetchKeyboard")
  }
  watched.delete(page)
}
