/*
 * Works out what a browser import can offer, what is picked and how it is worded, all without side
 * effects. Profiles are first narrowed to those worth offering; one of them is chosen and combined
 * with what was left out into the selection that is sent. The same selection gives the button its
 * label, and the counts of a finished import give the title and summary.
 */
import type {
  BrowserState,
  ChromiumBrowser,
  ChromiumImport,
  ChromiumProfile,
  ChromiumSelection,
} from "@ferrune/protocol"
import { countLabel, formatCount, joinList } from "../counts.ts"
import type { Colours } from "../import-sheet/index.ts"

/**
 * A null for picked means that no profile was clicked yet. The other two fields tell what is left
 * out, so both kinds start as picked.
 */
export type Choice = {
  readonly picked: string | null
  readonly leftBookmarks: boolean
  readonly leftHistory: boolean
}

type Done = Extract<ChromiumImport, { _tag: "Done" }>

const WHITE = "#ffffff"

/**
 * The record type asks for an entry for each browser, so adding one to the protocol fails to
 * compile until it has colours here.
 */
export const browserColors: Readonly<Record<ChromiumBrowser, Colours>> = {
  Chrome: { from: "#4285f4", to: "#34a853", ink: WHITE },
  Edge: { from: "#0c59a4", to: "#2bc4e2", ink: WHITE },
  Brave: { from: "#fb542b", to: "#ff8a3d", ink: WHITE },
  Vivaldi: { from: "#ef3939", to: "#ff7a6b", ink: WHITE },
  Chromium: { from: "#5b8def", to: "#a3c2ff", ink: WHITE },
  Arc: { from: "#ff5060", to: "#5b5bd6", ink: WHITE },
}

export const HISTORY_COLOURS: Colours = { from: "#2f8f7b", to: "#8fd0a2", ink: WHITE }

export const CHROMIUM_STEP_TEXTS = { Bookmarks: "Pinning your bookmarks…", History: "Reading your history…" }
/** Of an import only its step is told. */
export const CHROMIUM_STEP_PROGRESS = { Bookmarks: 0.35, History: 0.8 }

/**
 * A profile whose bookmarks couldn't be read still counts, even with 0 bookmarks and no history,
 * so that its problem can be shown instead of the profile silently missing.
 */
const importable = ({ bookmarks, history, bookmarksProblem }: ChromiumProfile): boolean =>
  bookmarks > 0 || history || bookmarksProblem !== null

export const importableProfiles = (profiles: ReadonlyArray<ChromiumProfile>): ReadonlyArray<ChromiumProfile> =>
  profiles.filter(importable)

export const chosenProfile = (
  { picked }: Pick<Choice, "picked">,
  profiles: ReadonlyArray<ChromiumProfile>,
): ChromiumProfile | undefined => {
  const offered = importableProfiles(profiles)
  // The first offered profile stands in when nothing was picked, and also when the picked one is
  // no longer on offer. The result is undefined only for an empty list.
  return offered.find(({ id }) => id === picked) ?? offered[0]
}

/**
 * Something is brought only if it exists and wasn't left out. With 0 bookmarks the flag is false
 * whatever leftBookmarks says, so chromiumNothingPicked needs no look at the profile.
 */
export const chromiumSelectionOf = (
  { leftBookmarks, leftHistory }: Omit<Choice, "picked">,
  { id, bookmarks, history }: ChromiumProfile,
): ChromiumSelection => ({
  profileId: id,
  bookmarks: !leftBookmarks && bookmarks > 0,
  history: !leftHistory && history,
})

export const chromiumNothingPicked = ({ bookmarks, history }: ChromiumSelection): boolean => !bookmarks && !history

/** Named apart where one browser has several. */
export const profileLabel = ({ browser, name }: ChromiumProfile, profiles: ReadonlyArray<ChromiumProfile>): string =>
  importableProfiles(profiles).filter((other) => other.browser === browser).length > 1
    ? `${browser} · ${name}`
    : browser

/**
 * With 3 bookmarks and history this reads "3 bookmarks and its history". A profile offered only
 * for its problem gives no phrases to join.
 */
export const profileContents = ({ bookmarks, history }: ChromiumProfile): string =>
  joinList(
    [...(bookmarks > 0 ? [countLabel(bookmarks, "bookmark", "bookmarks")] : []), ...(history ? ["its history"] : [])],
    " and ",
  )

/**
 * Takes the number from the profile and the choice from the selection: 1204 bookmarks with both
 * picked give "Import 1,204 Bookmarks & History".
 */
export const chromiumImportLabel = (selection: ChromiumSelection, { bookmarks }: ChromiumProfile): string => {
  const phrases = [
    ...(selection.bookmarks ? [countLabel(bookmarks, "Bookmark", "Bookmarks")] : []),
    ...(selection.history ? ["History"] : []),
  ]
  return phrases.length === 0 ? "Nothing Picked" : `Import ${joinList(phrases, " & ")}`
}

/**
 * Skipped bookmarks don't count, as they were in Ferrune before.
 */
export const broughtSomething = ({ pinned, history }: Done): boolean => pinned > 0 || history > 0

/**
 * Problems alone don't mean failure. One page of history with a problem is "mostly moved in"; the
 * same problem with nothing brought is "Nothing came over".
 */
export const chromiumDoneTitle = (done: Done): string => {
  const failed = done.problems.length > 0
  if (broughtSomething(done)) return failed ? "You’re mostly moved in" : "You’re moved in"
  return failed ? "Nothing came over" : "Already here"
}

export const chromiumDoneSummary = (done: Done): string => {
  const { browser, pinned, history, problems } = done
  const phrases = [
    ...(pinned > 0 ? [`${countLabel(pinned, "bookmark", "bookmarks")} to Pinned, in “Imported from ${browser}”`] : []),
    ...(history > 0 ? [`${countLabel(history, "page", "pages")} of history`] : []),
  ]
  // Kinds with a count of 0 have no phrase, so the sentence never says that 0 of something came
  // over.
  if (phrases.length > 0) return `Brought over ${joinList(phrases, " and ")}.`
  // Only without problems can it be said that everything was there already; with one, something
  // may be missing for that reason.
  return problems.length > 0
    ? "Nothing was added to Ferrune."
    : "Everything you picked was already in Ferrune, so nothing was added."
}

/**
 * Null means there is nothing to tell. The singular has a sentence of its own because its verbs
 * change too.
 */
export const chromiumSkippedText = ({ skipped }: Done): string | null => {
  if (skipped === 0) return null
  return skipped === 1
    ? "1 bookmark was already a tab in Ferrune and was left as it is."
    : `${formatCount(skipped)} bookmarks were already tabs in Ferrune and were left as they are.`
}

/** Whether there is something to import; a scan that still runs can't say. */
export type ImportPresence = "Unknown" | "Absent" | "Present"

export const chromiumPresence = ({ chromiumImport }: Pick<BrowserState, "chromiumImport">): ImportPresence => {
  // Neither null nor a running scan has a result yet, so neither may be taken for Absent.
  if (chromiumImport === null || chromiumImport._tag === "Scanning") return "Unknown"
  // Past the scan, a stage other than Ready, such as Done, counts as Present without a look at any
  // profiles.
  if (chromiumImport._tag !== "Ready") return "Present"
  // Uses the same filter as the sheet, so Absent goes with the view that has nothing to offer.
  return importableProfiles(chromiumImport.profiles).length > 0 ? "Present" : "Absent"
}
