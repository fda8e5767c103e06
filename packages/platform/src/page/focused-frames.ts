import { setTimeout as wait } from "node:timers/promises"
import type { FrameTree } from "./frame-tree.ts"

const ANSWERS_WITHIN_MS = 300
const TRIES = 20
const RETRY_MS = 10

/**
 * Chromium gives the keyboard back to a page, but not to the frame in it that had it. This notes which one that is, and gives
 * what brings it there again; nothing when it is in none.
 */
export const noteFocus = async (tree: FrameTree): Promise<(() => Promise<void>) | undefined> => {
  const ask = (channel: "noteFocus" | "returnFocus") => (frame: (typeof tree.all)[number]) =>
    tree.ask(frame, channel, undefined, ANSWERS_WITHIN_MS)
  const frames = tree.all
  const had = await Promise.all(frames.map(ask("noteFocus")))
  const around = frames.filter((_, index) => had[index] === true)
  if (around.length < 2) return undefined
  return async () => {
    for (const frame of around)
      for (let tries = 0; tries < TRIES && (await ask("returnFocus")(frame)) === false; tries++) await wait(RETRY_MS)
  }
}
