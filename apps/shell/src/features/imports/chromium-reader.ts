/*
 * Finds the profiles of installed Chromium browsers and reads their bookmarks, icons and visits. A
 * scan walks the homes, describes each profile that has something to offer and remembers its
 * folder under an id; the two read functions accept only ids from the latest completed scan.
 * Bookmarks are read straight from their JSON files, while history and icons are queried from
 * copies of the databases. Rows and files that don't have the expected shape are dropped or
 * reported, depending on whether anything else is left to import.
 */
import { access, readFile } from "node:fs/promises"
import { join } from "node:path"
import type { ChromiumBrowser, ChromiumImport, ChromiumProfile, HistoryEntry } from "@ferrune/protocol"
import { isRemembered } from "@ferrune/protocol"
import { Effect, Option, Schema } from "effect"
import { decodeJson } from "../../core/storage/saved-file.ts"
import { type ImportedBookmark, parseBookmarks } from "./bookmark-file.ts"
import type { ChromiumHome } from "./chromium-homes.ts"
import { queryCopy } from "./copied-database.ts"

/**
 * The message is put before the user as it stands, in the list of problems of a finished import.
 */
export class ChromiumImportProblem extends Schema.TaggedError<ChromiumImportProblem>()("ChromiumImportProblem", {
  message: Schema.String,
}) {}

const BOOKMARK_FILES = ["Bookmarks", "AccountBookmarks"]
const ICON_SIZE = 32
/**
 * Applied by the query, before visitsFrom drops rows, so fewer entries may come out even if the
 * history is longer.
 */
const HISTORY_ROWS = 2000
/** Between the starts of 1601 and 1970. */
const CHROME_EPOCH_OFFSET_MS = 11_644_473_600_000

/**
 * Chromium counts microseconds since 1601, which today exceed the integers that JavaScript holds
 * exactly, and node:sqlite refuses to return such values as numbers. Dividing within the query
 * avoids this: 13000000000000000 comes out as 13000000000000, and less the epoch offset that is
 * 1355526400000, in December 2012.
 */
const HISTORY_QUERY = `
  SELECT url, title, visit_count, last_visit_time / 1000 AS last_visit FROM urls
  WHERE hidden = 0 AND last_visit_time > 0 ORDER BY last_visit_time DESC LIMIT ${HISTORY_ROWS}`

/**
 * The addresses arrive as one JSON array in a single parameter, so their number isn't bound by
 * SQLite's limit on parameters. A page can give several rows, one for each size of its icons.
 */
const FAVICONS_QUERY = `
  SELECT icon_mapping.page_url, favicon_bitmaps.width, favicon_bitmaps.image_data FROM icon_mapping
  JOIN favicon_bitmaps ON favicon_bitmaps.icon_id = icon_mapping.icon_id
  WHERE icon_mapping.page_url IN (SELECT value FROM json_each(?))`

const decodeLocalState = decodeJson(
  Schema.Struct({
    profile: Schema.Struct({
      info_cache: Schema.Record(Schema.String, Schema.Struct({ name: Schema.optionalKey(Schema.String) })),
    }),
  }),
)

/**
 * Applied row by row, so a row with a missing title or an odd number is left out without spoiling
 * the rest.
 */
const decodeVisit = Schema.decodeUnknownOption(
  Schema.Struct({
    url: Schema.String,
    title: Schema.String,
    visit_count: Schema.Finite,
    last_visit: Schema.Finite,
  }),
)

const decodeIcon = Schema.decodeUnknownOption(
  Schema.Struct({ page_url: Schema.String, width: Schema.Finite, image_data: Schema.Uint8Array }),
)

interface FoundProfile {
  readonly browser: ChromiumBrowser
  /**
   * The full path, unlike the bare folder name that profilesOf returns.
   */
  readonly folder: string
}

const exists = (path: string) =>
  Effect.promise(() =>
    access(path).then(
      () => true,
      () => false,
    ),
  )

/**
 * Gives undefined for a missing file and an unreadable one alike; callers that must tell them
 * apart ask exists first.
 */
const textOf = (path: string) => Effect.promise(() => readFile(path, "utf8").catch(() => undefined))

/**
 * The name is later joined to the browser's folder, so it must be a single path segment. Both
 * kinds of slash are refused on each system.
 */
const isFolderName = (name: string) => name !== "" && name !== "." && name !== ".." && !/[\\/]/.test(name)

/** The folders and names of a browser's profiles, the first one first. */
export const profilesOf = (
  localState: string | undefined,
): ReadonlyArray<{ readonly folder: string; readonly name: string }> => {
  const state = Option.getOrUndefined(decodeLocalState(localState))
  // A list that is missing or can't be decoded still leaves the usual profile to try, and the scan
  // drops it if it holds nothing. A valid but empty list gives no profiles.
  if (state === undefined) return [{ folder: "Default", name: "Default" }]
  // An empty name falls back to the folder just as a missing one does. The sort is stable, so
  // behind Default the others keep the order of the list.
  return Object.entries(state.profile.info_cache)
    .filter(([folder]) => isFolderName(folder))
    .map(([folder, { name }]) => ({ folder, name: name || folder }))
    .toSorted((a, b) => Number(b.folder === "Default") - Number(a.folder === "Default"))
}

/**
 * Collects the bookmarks of both files and notes separately whether one was unreadable, so that a
 * broken file doesn't hide what the other holds. A missing file is no problem.
 */
const readBookmarkFiles = Effect.fnUntraced(function* ({ browser, folder }: FoundProfile) {
  const bookmarks: Array<ImportedBookmark> = []
  let unreadable = false
  for (const name of BOOKMARK_FILES) {
    const path = join(folder, name)
    if (!(yield* exists(path))) continue
    const text = yield* textOf(path)
    const found = text === undefined ? undefined : parseBookmarks(text, browser)
    // The bookmarks are pushed one at a time, since spreading a very long list into a single call
    // can exceed the engine's limit on arguments.
    if (found === undefined) unreadable = true
    else for (const bookmark of found) bookmarks.push(bookmark)
  }
  return { bookmarks, unreadable }
})

const bookmarksProblem = (browser: ChromiumBrowser) => `Couldn't read ${browser}'s bookmarks file.`

/** How far an icon is from the size that is drawn; of two equally far ones the larger is nearer. */
const distance = (width: number) => Math.abs(width - ICON_SIZE) - width / 1000

/** The best icon of each page. */
export const iconsFrom = (rows: ReadonlyArray<unknown>): ReadonlyMap<string, string> => {
  const best = new Map<string, { readonly width: number; readonly image: Uint8Array }>()
  for (const row of rows) {
    const icon = Option.getOrUndefined(decodeIcon(row))
    if (icon === undefined || icon.image_data.length === 0) continue
    const known = best.get(icon.page_url)
    // For widths 16 and 48 the distances are 15.984 and 15.952, so 48 replaces 16. At equal widths
    // the first row stays.
    if (known === undefined || distance(icon.width) < distance(known.width))
      best.set(icon.page_url, { width: icon.width, image: icon.image_data })
  }
  // Encoding waits until the choice is made, so only the chosen pictures are turned into text.
  return new Map(
    [...best].map(([url, { image }]) => [url, `data:image/png;base64,${Buffer.from(image).toString("base64")}`]),
  )
}

/**
 * A visit count below 1 is raised to 1, as the entry itself shows that the page was visited.
 */
const visitsFrom = (rows: ReadonlyArray<unknown>): ReadonlyArray<HistoryEntry> =>
  rows
    .flatMap((row) => Option.toArray(decodeVisit(row)))
    .filter(({ url, last_visit }) => isRemembered(url) && last_visit > 0)
    .map(({ url, title, visit_count, last_visit }) => ({
      url,
      title,
      favicon: null,
      lastVisit: last_visit - CHROME_EPOCH_OFFSET_MS,
      visits: Math.max(1, Math.round(visit_count)),
    }))

/** Reads what the Chromium browsers of this user hold, and changes nothing of theirs. */
export const makeChromiumReader = (homes: Effect.Effect<ReadonlyArray<ChromiumHome>>) => {
  // Shared by scan and the read functions. Until a first scan ends it is empty, and each id is
  // refused.
  let found: ReadonlyMap<string, FoundProfile> = new Map()

  const describe = Effect.fnUntraced(function* (profile: FoundProfile, name: string) {
    const { browser, folder } = profile
    const { bookmarks, unreadable } = yield* readBookmarkFiles(profile)
    // Only looks whether the file is there; a history that can't be opened comes to light in
    // readHistory.
    const history = yield* exists(join(folder, "History"))
    // An unreadable bookmarks file keeps an otherwise empty profile in the list, so that its
    // problem can be shown.
    if (bookmarks.length === 0 && !history && !unreadable) return undefined
    return {
      id: `${browser}:${folder}`,
      browser,
      name,
      bookmarks: bookmarks.length,
      bookmarksProblem: unreadable ? bookmarksProblem(browser) : null,
      history,
    } satisfies ChromiumProfile
  })

  const scan = Effect.fn("Chromium.scan")(function* () {
    const profiles: Array<ChromiumProfile> = []
    // Filled apart and put in place at the end, so the ids of the former scan stay usable while
    // this one runs or if it is interrupted.
    const folders = new Map<string, FoundProfile>()
    for (const { browser, folder } of yield* homes) {
      if (!(yield* exists(folder))) continue
      for (const profile of profilesOf(yield* textOf(join(folder, "Local State")))) {
        const place = { browser, folder: join(folder, profile.folder) }
        const described = yield* describe(place, profile.name)
        if (described === undefined) continue
        folders.set(described.id, place)
        profiles.push(described)
      }
    }
    found = folders
    return { _tag: "Ready", profiles } satisfies ChromiumImport
  })

  // The id is looked up and not taken apart into a path, so only folders that a scan has offered
  // are read.
  const profileOf = (id: string) => {
    const profile = found.get(id)
    return profile === undefined
      ? Effect.fail(new ChromiumImportProblem({ message: "That profile isn't there any more." }))
      : Effect.succeed(profile)
  }

  const readBookmarks = Effect.fn("Chromium.readBookmarks")(function* (id: string) {
    const profile = yield* profileOf(id)
    const { bookmarks, unreadable } = yield* readBookmarkFiles(profile)
    // Fails only if nothing could be gathered; with one broken file the bookmarks of the other are
    // still imported.
    if (unreadable && bookmarks.length === 0)
      return yield* new ChromiumImportProblem({ message: bookmarksProblem(profile.browser) })
    const pages = JSON.stringify(bookmarks.map(({ url }) => url))
    // Icons are optional: if their database is missing, unreadable or too slow, the bookmarks come
    // without them.
    const icons = yield* queryCopy(join(profile.folder, "Favicons"), [{ sql: FAVICONS_QUERY, values: [pages] }]).pipe(
      Effect.map(([rows = []]) => iconsFrom(rows)),
      Effect.catchTag("DatabaseUnreadable", () => Effect.succeed(new Map<string, string>())),
    )
    return bookmarks.map((bookmark) => ({ ...bookmark, favicon: icons.get(bookmark.url) ?? null }))
  })

  const readHistory = Effect.fn("Chromium.readHistory")(function* (id: string) {
    const { browser, folder } = yield* profileOf(id)
    return yield* queryCopy(join(folder, "History"), [{ sql: HISTORY_QUERY }]).pipe(
      Effect.map(([rows = []]) => visitsFrom(rows)),
      Effect.mapError(
        () =>
          new ChromiumImportProblem({
            message: `Couldn't read ${browser}'s history. Quitting ${browser} and importing again may help.`,
          }),
      ),
    )
  })

  // The scan is a description that does its work anew each time it is run, so one value serves for
  // repeated scans.
  return { scan: scan(), readBookmarks, readHistory }
}

export type ChromiumReader = ReturnType<typeof makeChromiumReader>
