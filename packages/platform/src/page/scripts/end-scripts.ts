import { unlessGone } from "../../unless-gone.ts"
import type { NativePage } from "../page.ts"

const ANSWERS_WITHIN_MS = 1_000

/**
 * Ends the script that keeps the page busy. One that was sent just before may begin only now, when another has ended in its
 * place: so the page has to answer.
 */
export const endScripts = async ({ frame }: NativePage): Promise<void> => {
  if (frame === undefined) return
  const { session } = frame
  for (let isHeard = false; !isHeard && !session.isClosed && !session.isCrashed; ) {
    const ended = unlessGone(session.send("Runtime.terminateExecution", {}, { timeout: 0 }))
    const answer = session.send("Runtime.evaluate", { expression: "0" }, { timeout: ANSWERS_WITHIN_MS })
    isHeard = (await unlessGone(answer)) !== undefined
    // A page that is about to leave gets all orders together, in its next document.
    if (!isHeard) await ended
  }
}
