/*
 * Connects an import sheet to a reader of other Chromium browsers and writes the result into one
 * profile. A scan by the reader fills the sheet; the import command then checks the selection
 * against that scan and hands importInto to the sheet, which allows one run at a time. Bookmarks
 * become pinned tabs in folders, visits are merged into the history, and each step reports its
 * progress through the sheet. A step that fails adds its message to the final report and leaves
 * the other step to go on.
 */
import { randomUUID } from "node:crypto"
import { type ChromiumImport, type ChromiumSelection, FolderId, type History, mergeHistory } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Feature } from "../../core/feature.ts"
import type { ProfileRecord } from "../../core/state/records.ts"
import type { Tabs } from "../../core/tabs.ts"
import { bookmarksPlan, placeBookmarks } from "./bookmark-placing.ts"
import type { ChromiumImportProblem, ChromiumReader } from "./chromium-reader.ts"
import { makeImportSheet, type SheetSurroundings } from "./import-sheet.ts"

interface ChromiumImportOptions extends SheetSurroundings {
  readonly reader: ChromiumReader
  readonly shownProfile: () => ProfileRecord
  /** Whether the profile is still there to receive something. */
  readonly isOpen: (profile: ProfileRecord) => boolean
  /**
   * Asked after the bookmarks have been read, so the plan takes account of tabs that were opened
   * in the meantime.
   */
  readonly addressesIn: (profile: ProfileRecord) => ReadonlySet<string>
  readonly addTabs: Tabs["addAll"]
  readonly changeHistory: (profile: ProfileRecord, history: History) => void
}

/** Brings the bookmarks and the history of another Chromium browser into the shown profile. */
export const makeChromiumImport = (options: ChromiumImportOptions) => {
  const { reader, shownProfile, isOpen, addressesIn, addTabs, changeHistory, openOverlay } = options
  const sheet = makeImportSheet<ChromiumImport>({
    ...options,
    tag: "ChromiumImport",
    scanning: { _tag: "Scanning" },
    scan: reader.scan,
  })

  const pinBookmarks = Effect.fnUntraced(function* (target: ProfileRecord, id: string) {
    const bookmarks = yield* reader.readBookmarks(id)
    // Reading takes time and the profile may have gone since, in which case nothing is added and
    // zeros are reported.
    if (!isOpen(target)) return { pinned: 0, skipped: 0 }
    const { added, skipped } = bookmarksPlan(bookmarks, addressesIn(target))
    // A lazy iterator that can be walked once. The callback takes one entry per tab, so the nth
    // tab gets the nth bookmark's folders, which requires addTabs to hand over the tabs in the
    // order given.
    const folders = added.values().map((bookmark) => bookmark.folders)
    addTabs(
      target,
      added.map((bookmark) => ({ zone: "Pinned", ...bookmark })),
      (tabs) =>
        placeBookmarks(
          target.pinnedTree,
          tabs.map((tab) => ({ tab: tab.id, folders: folders.next().value ?? [] })),
          () => FolderId.make(randomUUID()),
        ),
    )
    return { pinned: added.length, skipped }
  })

  const rememberVisits = Effect.fnUntraced(function* (target: ProfileRecord, id: string) {
    const visits = yield* reader.readHistory(id)
    if (!isOpen(target)) return 0
    // Taken before the history changes, since the result counts only new addresses: with a and b
    // known and a, b and c after merging, it is 1.
    const known = new Set(target.history.map(({ url }) => url))
    const merged = mergeHistory(target.history, visits)
    changeHistory(target, merged)
    return merged.filter(({ url }) => !known.has(url)).length
  })

  const importInto = Effect.fn("Browser.importFromChromium")(function* (
    target: ProfileRecord,
    { profileId, bookmarks, history }: ChromiumSelection,
    source: Extract<ChromiumImport, { _tag: "Ready" }>["profiles"][number],
  ) {
    const problems: Array<string> = []
    // Turns a failure into its message and a fallback value, so importInto itself has no typed
    // failure. An interruption isn't caught here and ends the import without a Done step.
    const orTell = <Value>(work: Effect.Effect<Value, ChromiumImportProblem>, nothing: Value) =>
      Effect.catch(work, ({ message }) =>
        Effect.sync(() => {
          problems.push(message)
          return nothing
        }),
      )
    let [pins, visits] = [{ pinned: 0, skipped: 0 }, 0]
    // Both the user's choice and the scan must agree: a profile whose scan counted 0 bookmarks
    // skips the step.
    if (bookmarks && source.bookmarks > 0) {
      sheet.setProgress({ _tag: "Importing", step: "Bookmarks" })
      pins = yield* orTell(pinBookmarks(target, profileId), pins)
    }
    if (history && source.history) {
      sheet.setProgress({ _tag: "Importing", step: "History" })
      visits = yield* orTell(rememberVisits(target, profileId), visits)
    }
    sheet.setProgress({ _tag: "Done", browser: source.browser, ...pins, history: visits, problems })
  })

  const open = () => {
    // The sheet keeps what a scan finds only while its overlay is shown, so the overlay comes
    // first.
    openOverlay({ _tag: "ChromiumImport" })
    sheet.rescan()
  }

  return {
    rescan: sheet.rescan,
    stop: sheet.stop,
    commands: {
      OpenChromiumImport: open,
      ImportFromChromium: ({ selection }) => {
        const found = sheet.progress()
        // Fixed once here: showing another profile during the import doesn't redirect it.
        const target = shownProfile()
        if (found?._tag !== "Ready" || sheet.importing() || target.private) return
        const source = found.profiles.find(({ id }) => id === selection.profileId)
        if (source !== undefined) sheet.run(importInto(target, selection, source))
      },
    },
    actions: { ImportBookmarks: open },
    state: () => ({ chromiumImport: sheet.progress() }),
    overlayLeft: sheet.forget,
  } satisfies Feature & Record<"rescan" | "stop", () => void>
}
