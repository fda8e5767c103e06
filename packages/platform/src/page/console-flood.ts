import { unlessGone } from "./answers.ts"
import type { NativePage } from "./page.ts"

const PATIENCE_MS = 1_000

/** Runs in the page: whoever writes thousands of lines is no longer heard. */
const MUTE = `for (const name of Object.keys(console)) if (typeof console[name] === "function") console[name] = () => {}`

/** When each page was last silenced. */
const silenced = new WeakMap<NativePage, number>()

/**
 * A page that floods its console holds up the whole window. Its scripts are stopped and its console falls silent; one that
 * goes on all the same is ended.
 */
export const stopFlood = async (page: NativePage): Promise<void> => {
  const session = page.frame?.session
  const since = performance.now() - (silenced.get(page) ?? Number.NEGATIVE_INFINITY)
  if (session === undefined || since < PATIENCE_MS) return
  silenced.set(page, performance.now())
  if (since < 10 * PATIENCE_MS) {
    session.send("Page.crash").catch(() => {})
    return
  }
  await unlessGone(session.send("Runtime.terminateExecution"))
  await unlessGone(session.send("Runtime.evaluate", { expression: MUTE }))
}
