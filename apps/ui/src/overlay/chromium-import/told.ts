/*
 * Turns the state of a browser import into the plain data that the import sheet shows while there
 * is nothing to choose. The state's tag picks the shape, and the wording and the progress are
 * looked up in the profiles module.
 */
import type { ChromiumImport } from "@ferrune/protocol"
import type { ImportTold } from "../import-sheet/index.ts"
import {
  broughtSomething,
  CHROMIUM_STEP_PROGRESS,
  CHROMIUM_STEP_TEXTS,
  chromiumDoneSummary,
  chromiumDoneTitle,
  chromiumSkippedText,
} from "./profiles.ts"

const SCANNING: ImportTold = {
  _tag: "Scanning",
  title: "Looking for your browsers…",
  detail: "Chrome, Edge, Brave, Vivaldi and Chromium.",
  bars: 3,
}

/** For each state in which there is nothing to choose; until one is known it looks for browsers. */
export const chromiumTold = (state: ChromiumImport | null, scanning = SCANNING): ImportTold => {
  switch (state?._tag) {
    case "Importing":
      return {
        _tag: "Importing",
        detail: "This only takes a moment.",
        step: CHROMIUM_STEP_TEXTS[state.step],
        part: CHROMIUM_STEP_PROGRESS[state.step],
      }
    case "Done":
      return {
        _tag: "Done",
        title: chromiumDoneTitle(state),
        summary: chromiumDoneSummary(state),
        brought: broughtSomething(state),
        skipped: chromiumSkippedText(state),
        problems: state.problems,
      }
    // A null state lands here, and so does a tag without a case above, such as "Ready"; a caller
    // can pass other text for it.
    default:
      return scanning
  }
}
