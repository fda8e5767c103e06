import { unlessGone } from "../../unless-gone.ts"
import type { FrameTree } from "../frames/frame-tree.ts"
import type { NativePage } from "../page.ts"
import { runIsolated } from "../scripts/frame-scripts.ts"
import { DRIVER_WORLD } from "../scripts/page-scripts.ts"

interface Move {
  readonly url: string
  /** What the document keeps for that place, as JSON. */
  readonly state: string
  readonly isNew: boolean
}

/** What lies above the page has moved within its document. The page beneath it has the same places in its history. */
export const noteMove = async ({ frame, pages }: NativePage, { url, state, isNew }: Move): Promise<void> => {
  if (frame === undefined || !pages.extensionPages.isStandIn(frame.tree.main.url)) return
  const place = [state, "", pages.toLoaded(url)].map((part) => JSON.stringify(part))
  const move = `void history.${isNew ? "pushState" : "replaceState"}(${place})`
  await unlessGone(runIsolated(frame.tree.main, DRIVER_WORLD, move))
}

/** Has what lies above the page go wherever the user goes in that history. */
export const followSteps = ({ frame, pages }: NativePage, cover: FrameTree): void => {
  const stop = frame?.session.on("Page.navigatedWithinDocument", async ({ frameId, url, navigationType }) => {
    if (frameId !== frame.targetId || navigationType === "historyApi") return
    const state = await unlessGone(runIsolated(frame.tree.main, DRIVER_WORLD, "history.state"))
    cover.send(cover.main, "stepped", { url: pages.toShown(url), state: (state ?? null) as string | null })
  })
  void cover.main.session.closed.then(stop)
}
