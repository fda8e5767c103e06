import { setTimeout as wait } from "node:timers/promises"
import { unlessGone } from "../../unless-gone.ts"
import type { ControlledFrame, FrameSurroundings } from "../frames/controlled-frame.ts"
import { emptyDocument, type Interception } from "./interception.ts"
import { bypassWorkers, mayMeetWorker } from "./service-workers.ts"

/** Who leads to an address, and what may be said of it there. */
export interface Asker {
  readonly url: string
  readonly referrerPolicy: string
}

const STANDS_WITHIN_MS = 5_000

/**
 * Whatever we load ourselves counts as typed by the user: another site gets cookies that are meant for its own pages alone,
 * and no word of where the user comes from. So a new frame first gets an empty document under the asker's address, of which
 * no server hears, and goes on from there by itself.
 */
export const standIn = async (
  { targetId, session }: ControlledFrame,
  { url, referrerPolicy }: Asker,
  interception: Interception,
  { devtools }: FrameSurroundings,
): Promise<void> => {
  if (!/^https?:/.test(url)) return
  const document = emptyDocument({ "referrer-policy": referrerPolicy })
  const stop = interception.add(({ frameId }) => (frameId === targetId ? document : undefined))
  const bypass = (await mayMeetWorker(session, url)) ? await unlessGone(bypassWorkers(devtools, targetId)) : undefined
  await bypass?.taken
  const navigated = unlessGone(session.send("Page.navigate", { url }, { timeout: STANDS_WITHIN_MS }))
  await Promise.race([navigated, wait(STANDS_WITHIN_MS, undefined, { ref: false })])
  bypass?.end()
  stop()
}
