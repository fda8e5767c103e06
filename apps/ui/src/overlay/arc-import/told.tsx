/*
 * Turns the state of an import from Arc into the record of texts and numbers that the import sheet
 * shows while there is nothing to choose. A running import becomes a step with its progress, and a
 * finished one a title and a summary built from its counts. Any other state, null included, reads
 * as a scan.
 */
import type { ArcImport } from "@ferrune/protocol"
import type { ImportTold } from "../import-sheet/index.ts"
import { ARC_STEP_TEXTS, type ArcDone, arcDoneCounts, arcDoneTitle, arcSkippedText, nothingAdded } from "./library.ts"

const summary = (done: ArcDone) => {
  const counts = arcDoneCounts(done)
  if (counts.length === 0) return nothingAdded(done)
  // The first place is tested before the last, so a single count gets no joiner. Three counts get
  // "", ", " and " and " in turn.
  const joiner = (at: number) => (at === 0 ? "" : at === counts.length - 1 ? " and " : ", ")
  return (
    <>
      Brought over{" "}
      {counts.map(({ count, noun }, at) => (
        <span key={noun}>
          {joiner(at)}
          <b>{count}</b> {noun}
        </span>
      ))}
      .
    </>
  )
}

/** For each state in which there is nothing to choose; until one is known it looks for Arc. */
export const arcTold = (state: ArcImport | null): ImportTold => {
  switch (state?._tag) {
    case "Importing": {
      const { step, finished, total } = state
      // The share stays between 0.04 and 1: 1 of 100 gives 0.04, 50 of 100 gives 0.5. A total of 0
      // skips the division and also gives 0.04.
      return {
        _tag: "Importing",
        detail: "Bringing everything over. This can take a little while.",
        step: ARC_STEP_TEXTS[step],
        part: Math.max(0.04, total === 0 ? 0 : Math.min(1, finished / total)),
        finished,
        total,
        opensKeychain: step === "Cookies",
      }
    }
    case "Done":
      return {
        _tag: "Done",
        title: arcDoneTitle(state),
        summary: summary(state),
        brought: arcDoneCounts(state).length > 0,
        skipped: arcSkippedText(state),
        problems: state.problems,
      }
    default:
      return {
        _tag: "Scanning",
        title: "Looking through Arc…",
        detail: "Finding your Favorites, pinned tabs, sign-ins and extensions.",
        bars: 3,
        tall: true,
      }
  }
}
