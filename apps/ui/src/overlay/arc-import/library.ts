/*
 * Turns an Arc library and the user's choices into a selection, and words the texts before, during
 * and after an import. The choices record only what is left out; arcSelectionOf takes that from
 * what can be brought, and the button's label and disabled state build on the result. What can be
 * brought is decided in extensionsToInstall and signInsOf, which keeps the selection and
 * nothingToBring in agreement. A finished import is described from its counts, problems and
 * skipped tabs.
 */
import type {
  ArcCookies,
  ArcExtension,
  ArcImport,
  ArcImportStep,
  ArcLibrary,
  ArcSelection,
  BrowserState,
} from "@ferrune/protocol"
import type { ImportPresence } from "../chromium-import/index.ts"
import { countLabel, formatCount, joinList } from "../counts.ts"

/** What the user doesn't want; the rest comes along. */
export type LeftOut = {
  readonly leftFavorites: boolean
  /**
   * Ids of spaces. One that the library doesn't have changes nothing, as the selection starts from
   * the library.
   */
  readonly leftSpaces: ReadonlyArray<string>
  readonly leftCookies: boolean
  readonly leftExtensions: ReadonlyArray<string>
}

export type ArcDone = Extract<ArcImport, { _tag: "Done" }>

export const ARC_STEP_TEXTS: Readonly<Record<ArcImportStep, string>> = {
  Cookies: "Bringing your sign-ins over…",
  Extensions: "Installing extensions from the Chrome Web Store…",
  Tabs: "Opening your tabs…",
}

export const extensionsToInstall = ({ extensions }: ArcLibrary): ReadonlyArray<ArcExtension> =>
  extensions.filter(({ installed }) => !installed)

/**
 * A count of zero is treated like null, so callers need a single test for undefined.
 */
export const signInsOf = ({ cookies }: ArcLibrary): ArcCookies | undefined =>
  cookies !== null && cookies.count > 0 ? cookies : undefined

/**
 * A thing is selected only if it exists and wasn't left out. Favorites are therefore false for an
 * empty list, even when the user never touched them, and empty spaces and installed extensions
 * stay out.
 */
export const arcSelectionOf = (left: LeftOut, library: ArcLibrary): ArcSelection => ({
  favorites: !left.leftFavorites && library.favorites.length > 0,
  spaceIds: library.spaces
    .filter(({ id, pinned }) => pinned.length > 0 && !left.leftSpaces.includes(id))
    .map(({ id }) => id),
  cookies: !left.leftCookies && signInsOf(library) !== undefined,
  extensionIds: extensionsToInstall(library)
    .map(({ id }) => id)
    .filter((id) => !left.leftExtensions.includes(id)),
})

/**
 * Takes no account of the choices. Spaces without pinned tabs don't count, so a library of nothing
 * but empty spaces has nothing to bring.
 */
export const nothingToBring = (library: ArcLibrary): boolean =>
  library.favorites.length === 0 &&
  library.spaces.every(({ pinned }) => pinned.length === 0) &&
  signInsOf(library) === undefined &&
  extensionsToInstall(library).length === 0

/**
 * The sum starts from the favorites if they are picked: one favorite and a space with two pinned
 * tabs make 3.
 */
const pickedTabCount = ({ favorites, spaceIds }: ArcSelection, library: ArcLibrary): number =>
  library.spaces
    .filter(({ id }) => spaceIds.includes(id))
    .reduce((sum, { pinned }) => sum + pinned.length, favorites ? library.favorites.length : 0)

export const nothingPicked = (selection: ArcSelection, library: ArcLibrary): boolean =>
  pickedTabCount(selection, library) === 0 && !selection.cookies && selection.extensionIds.length === 0

/**
 * Kinds with nothing picked are dropped from the phrase. Three tabs, two extensions and the
 * cookies give "Import 3 Tabs, 2 Extensions & Sign-ins", and the text for no phrases appears in
 * just the cases where nothingPicked is true.
 */
export const arcImportLabel = (selection: ArcSelection, library: ArcLibrary): string => {
  const tabs = pickedTabCount(selection, library)
  const extensions = selection.extensionIds.length
  const phrases = [
    ...(tabs > 0 ? [countLabel(tabs, "Tab", "Tabs")] : []),
    ...(extensions > 0 ? [countLabel(extensions, "Extension", "Extensions")] : []),
    ...(selection.cookies ? ["Sign-ins"] : []),
  ]
  return phrases.length === 0 ? "Nothing Picked" : `Import ${joinList(phrases, " & ")}`
}

type DoneCount = { readonly count: string; readonly noun: string }

/** What came over, without what didn't. */
export const arcDoneCounts = (done: ArcDone): ReadonlyArray<DoneCount> =>
  (
    [
      [done.favorites, "favorite", "favorites"],
      [done.pinned, "pinned tab", "pinned tabs"],
      [done.profiles, "new profile", "new profiles"],
      [done.extensions, "extension", "extensions"],
      [done.cookies, "cookie", "cookies"],
    ] as const
  )
    .filter(([count]) => count > 0)
    .map(([count, one, many]) => ({ count: formatCount(count), noun: count === 1 ? one : many }))

/**
 * Skipped tabs are not among the counts, so an import that only skipped tabs and had no problems
 * is titled "Already here".
 */
export const arcDoneTitle = (done: ArcDone): string => {
  const failed = done.problems.length > 0
  if (arcDoneCounts(done).length > 0) return failed ? "You’re mostly moved in" : "You’re moved in"
  return failed ? "Nothing came over" : "Already here"
}

/** Said where there are no counts. */
export const nothingAdded = ({ problems }: ArcDone): string =>
  problems.length > 0
    ? "Nothing was added to Ferrune."
    : "Everything you picked was already in Ferrune, so nothing was added."

/**
 * Null when nothing was skipped, so there is no sentence about zero tabs.
 */
export const arcSkippedText = ({ skipped }: ArcDone): string | null => {
  if (skipped === 0) return null
  return skipped === 1
    ? "1 tab was already in Ferrune and was left as it is."
    : `${formatCount(skipped)} tabs were already in Ferrune and were left as they are.`
}

/**
 * Until a scan has ended the answer is "Unknown", not "Absent". A failed scan and a library with
 * nothing to bring both count as "Absent", while the stages of a running or finished import count
 * as "Present".
 */
export const arcPresence = ({ arcImport }: Pick<BrowserState, "arcImport">): ImportPresence => {
  switch (arcImport?._tag) {
    case undefined:
    case "Scanning":
      return "Unknown"
    case "NotFound":
    case "Failed":
      return "Absent"
    case "Ready":
      return nothingToBring(arcImport.library) ? "Absent" : "Present"
    default:
      return "Present"
  }
}
