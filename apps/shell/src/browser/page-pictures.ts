/*
 * Takes two kinds of picture from a tab: a snapshot of the page, stored in the profile's folder,
 * and a strip of its top edge, which gives the tab its color. Both pass over unsettled tabs, count
 * a failed capture as no picture, and check after the wait that the result is still current.
 */
import { join } from "node:path"
import { Effect } from "effect"
import { edgeColorOf, PAGE_EDGE_HEIGHT } from "../pages/colours.ts"
import { keepsSnapshot, SNAPSHOT_DIR, SNAPSHOT_MAX_WIDTH, snapshotName } from "../pages/snapshots.ts"
import { live } from "./browser-model.ts"
import type { BrowserContext } from "./context.ts"
import type { TabOperations } from "./operations.ts"
import type { TabRecord } from "./records.ts"

const isSettled = (tab: TabRecord) => tab.waking === null && tab.problem === null

/** Private profiles leave no picture behind. */
export const wantsSnapshot = (tab: TabRecord): boolean =>
  isSettled(tab) && !tab.profile.private && keepsSnapshot(live(tab)?.url() ?? "")

export const makePagePictures = (browser: BrowserContext): Pick<TabOperations, "takeSnapshot" | "sampleEdge"> => {
  const takeSnapshot = Effect.fnUntraced(function* (tab: TabRecord) {
    const page = live(tab)
    if (page === undefined || !wantsSnapshot(tab)) return
    const url = page.url()
    const picture = yield* page.snapshot(SNAPSHOT_MAX_WIDTH).pipe(Effect.orElseSucceed(() => undefined))
    // By now it may picture another page.
    if (!picture?.length || page.url() !== url) return
    const folder = join(tab.profile.dir, SNAPSHOT_DIR)
    // The folder has to be there before the write, and taken is told only of a picture that was
    // written.
    yield* browser.storage.makeDirectory(folder)
    const written = yield* browser.storage.write(join(folder, snapshotName(url)), picture)
    if (written) browser.snapshots.taken(tab.profile.dir, url)
  })

  const sampleEdge = Effect.fnUntraced(function* (tab: TabRecord) {
    const { view } = tab
    if (view === null || browser.prefs.addressBar !== "TopBar" || !isSettled(tab)) return
    const strip = yield* view.captureTop(PAGE_EDGE_HEIGHT).pipe(Effect.orElseSucceed(() => undefined))
    // The tab may have got another view during the capture, and the strip would color it wrongly.
    if (strip === undefined || tab.view !== view) return
    const color = edgeColorOf(strip, "bgra")
    // This runs every second for the shown tabs, so an unchanged color must not publish the state
    // again.
    if (color === tab.color) return
    tab.color = color
    browser.publish()
  })

  return { takeSnapshot, sampleEdge }
}
