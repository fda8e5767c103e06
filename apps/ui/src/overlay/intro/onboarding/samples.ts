/*
 * Fixed import states that the rehearsal's scenes lay over the browser state, covering the ready,
 * importing and done stages of both importers.
 */
import type { ArcImport, ChromiumImport } from "@ferrune/protocol"

// What a rehearsal draws before anything is known.

const PICTURE =
  "data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAABAAAAAQCAYAAAAf8/9hAAAAFUlEQVR42mNk+M9Qz0AEYBxVSF+FABJADveWkH6oAAAAAElFTkSuQmCC"
const item = { url: "https://example.com/", title: "Example", folders: [] }

/**
 * One favourite has an icon and the other null, and there is an extension not yet installed, so
 * the scene has each of these cases to draw.
 */
export const ARC_READY: ArcImport = {
  _tag: "Ready",
  library: {
    favorites: [
      { ...item, id: "1", favicon: PICTURE },
      { ...item, id: "2", favicon: null },
    ],
    spaces: [],
    cookies: { count: 1, sites: 1 },
    extensions: [{ id: "1", name: "Example", icon: null, installed: false }],
  },
}

export const ARC_IMPORTING: ArcImport = { _tag: "Importing", step: "Cookies", finished: 1, total: 2 }

/**
 * Every count is one and there is a problem to list, since a view may leave out the parts of an
 * outcome that are empty.
 */
export const ARC_DONE: ArcImport = {
  _tag: "Done",
  favorites: 1,
  pinned: 1,
  profiles: 1,
  skipped: 1,
  cookies: 1,
  extensions: 1,
  problems: ["Example"],
}

const profile = { bookmarksProblem: null, history: true }

/**
 * Two profiles, so that there is a choice between them, one with a bookmark and one without.
 */
export const CHROMIUM_READY: ChromiumImport = {
  _tag: "Ready",
  profiles: [
    { ...profile, id: "1", browser: "Chrome", name: "Person 1", bookmarks: 1 },
    { ...profile, id: "2", browser: "Edge", name: "Profile 1", bookmarks: 0 },
  ],
}

export const CHROMIUM_IMPORTING: ChromiumImport = { _tag: "Importing", step: "Bookmarks" }

export const CHROMIUM_DONE: ChromiumImport = {
  _tag: "Done",
  browser: "Chrome",
  pinned: 1,
  skipped: 1,
  history: 1,
  problems: ["Example"],
}
