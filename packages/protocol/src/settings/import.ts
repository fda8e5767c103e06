/*
 * Describes two imports, one from Arc and one from the Chromium browsers, as data. Each has a
 * state as a tagged union, which tells what was found, how far the work is and what came of it,
 * and a selection that tells what to take. The states carry only what belongs to their stage, so a
 * reader has to look at the tag before the fields.
 */
import { Schema } from "effect"

export const ArcFolder = Schema.Struct({ id: Schema.String, name: Schema.String })
export type ArcFolder = typeof ArcFolder.Type

export const ArcItem = Schema.Struct({
  id: Schema.String,
  url: Schema.String,
  title: Schema.String,
  favicon: Schema.NullOr(Schema.String),
  folders: Schema.Array(ArcFolder),
})
export type ArcItem = typeof ArcItem.Type

export const ArcSpace = Schema.Struct({
  id: Schema.String,
  title: Schema.String,
  icon: Schema.NullOr(Schema.String),
  colors: Schema.Array(Schema.String),
  pinned: Schema.Array(ArcItem),
})
export type ArcSpace = typeof ArcSpace.Type

export const ArcExtension = Schema.Struct({
  id: Schema.String,
  name: Schema.String,
  icon: Schema.NullOr(Schema.String),
  installed: Schema.Boolean,
})
export type ArcExtension = typeof ArcExtension.Type

export const ArcCookies = Schema.Struct({ count: Schema.Int, sites: Schema.Int })
export type ArcCookies = typeof ArcCookies.Type

/**
 * Null cookies are a case of their own, apart from a count of 0.
 */
export const ArcLibrary = Schema.Struct({
  favorites: Schema.Array(ArcItem),
  spaces: Schema.Array(ArcSpace),
  cookies: Schema.NullOr(ArcCookies),
  extensions: Schema.Array(ArcExtension),
})
export type ArcLibrary = typeof ArcLibrary.Type

export const ArcImportStep = Schema.Literals(["Cookies", "Extensions", "Tabs"])
export type ArcImportStep = typeof ArcImportStep.Type

/**
 * "Failed" has a single reason and no counts, while "Done" has both counts and problems, so an
 * import can finish with some things gone wrong.
 */
export const ArcImport = Schema.TaggedUnion({
  Scanning: {},
  NotFound: {},
  Failed: { reason: Schema.String },
  Ready: { library: ArcLibrary },
  Importing: { step: ArcImportStep, finished: Schema.Int, total: Schema.Int },
  Done: {
    favorites: Schema.Int,
    pinned: Schema.Int,
    profiles: Schema.Int,
    skipped: Schema.Int,
    cookies: Schema.Int,
    extensions: Schema.Int,
    problems: Schema.Array(Schema.String),
  },
})
export type ArcImport = typeof ArcImport.Type

/**
 * Spaces and extensions are picked one by one through their ids, favorites and cookies as a whole.
 */
export const ArcSelection = Schema.Struct({
  favorites: Schema.Boolean,
  spaceIds: Schema.Array(Schema.String),
  cookies: Schema.Boolean,
  extensionIds: Schema.Array(Schema.String),
})
export type ArcSelection = typeof ArcSelection.Type

export const ChromiumBrowser = Schema.Literals(["Chrome", "Edge", "Brave", "Vivaldi", "Chromium", "Arc"])
export type ChromiumBrowser = typeof ChromiumBrowser.Type

/**
 * `bookmarksProblem` belongs to one profile, so trouble with its bookmarks needn't keep the others
 * from being listed.
 */
export const ChromiumProfile = Schema.Struct({
  id: Schema.String,
  browser: ChromiumBrowser,
  name: Schema.String,
  bookmarks: Schema.Int,
  bookmarksProblem: Schema.NullOr(Schema.String),
  history: Schema.Boolean,
})
export type ChromiumProfile = typeof ChromiumProfile.Type

export const ChromiumImportStep = Schema.Literals(["Bookmarks", "History"])
export type ChromiumImportStep = typeof ChromiumImportStep.Type

/**
 * Unlike Arc's, this union has no state for a failure or for nothing found: problems are listed in
 * "Done", and "Ready" may hold an empty list of profiles. Its progress is a step without numbers.
 */
export const ChromiumImport = Schema.TaggedUnion({
  Scanning: {},
  Ready: { profiles: Schema.Array(ChromiumProfile) },
  Importing: { step: ChromiumImportStep },
  Done: {
    browser: ChromiumBrowser,
    pinned: Schema.Int,
    skipped: Schema.Int,
    history: Schema.Int,
    problems: Schema.Array(Schema.String),
  },
})
export type ChromiumImport = typeof ChromiumImport.Type

/**
 * Names one profile, where Arc's selection can name several spaces.
 */
export const ChromiumSelection = Schema.Struct({
  profileId: Schema.String,
  bookmarks: Schema.Boolean,
  history: Schema.Boolean,
})
export type ChromiumSelection = typeof ChromiumSelection.Type

/**
 * For "Edge" the folder is "Imported from Edge".
 */
export const importFolderName = (browser: ChromiumBrowser): string => `Imported from ${browser}`
