import { join } from "node:path"
import type { Page } from "@ferrune/engine"
import { Effect } from "effect"
import type { ProfileRecord, TabRecord } from "../../core/state/records.ts"
import {
  keepsSnapshot,
  SNAPSHOT_DIR,
  SNAPSHOT_MAX_WIDTH,
  type Snapshots,
  snapshotName,
} from "../../core/storage/snapshots.ts"
import { live } from "../../core/tabs/browser-model.ts"
import { barPlaceOf } from "../../core/window/bar-place.ts"
import { edgeColorOf, PAGE_EDGE_HEIGHT } from "./colours.ts"
import type { Around } from "./pictures.ts"

/** Chromium puts a picture away after it was given. */
const PICTURE_ENDS_MS = 50
/** What changes right after a look counts as drawn by it. */
const LOOKS_AGAIN_MS = 10_000

const isSettled = (tab: TabRecord) => tab.waking === null && tab.problem === null

/** Private profiles leave no picture behind. */
const wantsSnapshot = (tab: TabRecord): boolean =>
  isSettled(tab) && !tab.profile.private && keepsSnapshot(live(tab)?.url() ?? "")

export const makePagePictures = (browser: Around, snapshots: Snapshots) => {
  const { storage } = browser

  /** For the next time that the page has to load. */
  const keepPicture = Effect.fnUntraced(function* ({ dir }: Pick<ProfileRecord, "dir">, page: Page) {
    const url = page.url()
    const picture = yield* page.snapshot(SNAPSHOT_MAX_WIDTH).pipe(Effect.orElseSucceed(() => undefined))
    // By now it may picture another page.
    if (!picture?.length || page.url() !== url) return
    const folder = join(dir, SNAPSHOT_DIR)
    yield* storage.makeDirectory(folder)
    const written = yield* storage.write(join(folder, snapshotName(url)), picture)
    if (written) snapshots.taken(dir, url)
  })

  const takeSnapshot = (tab: TabRecord) => {
    const page = live(tab)
    return page !== undefined && wantsSnapshot(tab) ? keepPicture(tab.profile, page) : Effect.void
  }

  /** Finds the colour of the page's top edge, which the bar above it goes on in. */
  const sampleEdge = Effect.fnUntraced(function* (tab: TabRecord) {
    const { view } = tab
    if (view === null || barPlaceOf(browser) !== "TopBar" || !isSettled(tab)) return
    const strip = yield* view.captureTop(PAGE_EDGE_HEIGHT).pipe(Effect.orElseSucceed(() => undefined))
    if (strip === undefined || tab.view !== view) return
    const color = edgeColorOf(strip, "bgra")
    if (color === tab.color) return
    tab.color = color
    browser.window.publish()
  })

  let drawn = Number.NaN
  let lookedAt = 0
  const untilNow = Effect.suspend(() => browser.desktop.drawn ?? Effect.succeed(Number.NaN))

  /** Those of the shown tabs. Where nothing was drawn since they were last found, they are most likely as they were. */
  const sampleEdges = Effect.gen(function* () {
    // Each look has a minimised window drawn, which would lead to the next one.
    if (barPlaceOf(browser) !== "TopBar" || browser.window.host.isMinimized()) return
    const isRecent = browser.now() < lookedAt + LOOKS_AGAIN_MS
    if (isRecent && (yield* untilNow) === drawn) return
    lookedAt = browser.now()
    const tabs = browser.tabs.shown()
    const before = tabs.map(({ color }) => color)
    yield* Effect.forEach(tabs, sampleEdge, { discard: true })
    yield* Effect.sleep(PICTURE_ENDS_MS)
    // One that changes may have gone on since.
    drawn = tabs.every(({ color }, at) => color === before[at]) ? yield* untilNow : Number.NaN
  })

  return { wantsSnapshot, keepPicture, takeSnapshot, sampleEdge, sampleEdges }
}
