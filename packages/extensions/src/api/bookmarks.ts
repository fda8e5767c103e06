/*
 * Presents the favorites and pinned tabs of a profile as a read-only bookmark tree. Each lookup
 * builds the tree anew from profile.pinned(), then flattens it to find or filter entries, so
 * nothing is cached and ids are compared with the current rows. Functions that would change
 * something throw.
 */
import type { PinnedRow } from "@ferrune/engine"
import type { PartitionContext } from "../gate/partition-context.ts"
import type { ApiFunctions } from "./api.ts"

interface Bookmark {
  readonly id: string
  /**
   * Missing on the root, as is index; bookmarkOf sets both on the rest.
   */
  readonly parentId?: string
  readonly index?: number
  readonly title: string
  /**
   * Its absence marks a folder.
   */
  readonly url?: string
  readonly syncing: boolean
  readonly folderType?: string
  readonly children?: ReadonlyArray<Bookmark>
}

interface Search {
  readonly query?: string
  readonly title?: string
  readonly url?: string
}

const [ROOT, FAVORITES, PINNED] = ["0", "1", "2"]

const bookmarkOf = ({ id, title, url, children }: PinnedRow, parentId: string, index: number): Bookmark => ({
  // Tabs are numbered, as the roots are.
  id: url === undefined ? id : `tab-${id}`,
  parentId,
  index,
  title,
  syncing: false,
  ...(url === undefined ? {} : { url }),
  ...(children === undefined ? {} : { children: bookmarksOf(children, id) }),
})

/**
 * Calls back into bookmarkOf for nested rows; the index is the place among siblings.
 */
const bookmarksOf = (rows: ReadonlyArray<PinnedRow>, parentId: string): ReadonlyArray<Bookmark> =>
  rows.map((row, index) => bookmarkOf(row, parentId, index))

/**
 * Lists a parent before its children, so the root comes first. The search relies on that to skip
 * it.
 */
const flat = (bookmark: Bookmark): ReadonlyArray<Bookmark> => [bookmark, ...(bookmark.children ?? []).flatMap(flat)]

/**
 * Leaves out the children, which only the two tree functions return.
 */
const alone = ({ children: _, ...bookmark }: Bookmark): Bookmark => bookmark

/** What the user keeps lies in the sidebar. Extensions read it; a pinned tab that they changed or closed would be a loss. */
export const bookmarksApi = ({ profile }: PartitionContext): ApiFunctions => {
  const tree = (): Bookmark => {
    const { favorites, pinned } = profile.pinned()
    const top = bookmarksOf(
      [
        { id: FAVORITES, title: "Favorites", children: favorites },
        { id: PINNED, title: "Pinned", children: pinned },
      ],
      ROOT,
    )
    // Matched by position with the two folders above, so Favorites becomes "bookmarks-bar" and
    // Pinned "other". Reordering either list alone would swap them.
    const types = ["bookmarks-bar", "other"]
    return {
      id: ROOT,
      title: "",
      syncing: false,
      children: top.map((folder, at) => ({ ...folder, folderType: types[at] ?? "other" })),
    }
  }
  const find = (id: string): Bookmark => {
    // Folders are found as well as tabs, the root included.
    const found = flat(tree()).find((bookmark) => bookmark.id === id)
    if (found === undefined) throw new Error("Can't find bookmark for id.")
    return found
  }
  const refuse = () => {
    throw new Error("Bookmarks are the user's pinned tabs in this browser, and can't be modified.")
  }
  return {
    "bookmarks.getTree": () => [tree()],
    "bookmarks.getSubTree": (_, id: string) => [find(id)],
    "bookmarks.get": (_, ids: string | ReadonlyArray<string>) => [ids].flat().map((id) => alone(find(id))),
    "bookmarks.getChildren": (_, id: string) => (find(id).children ?? []).map(alone),
    "bookmarks.getRecent": () => {
      throw new Error("The browser doesn't keep when a tab was pinned.")
    },
    "bookmarks.search": (_, wanted: string | Search) => {
      const { query = "", title, url }: Search = typeof wanted === "string" ? { query: wanted } : wanted
      // An empty query leaves no words, and every() holds for an empty list, so title or url then
      // decide alone.
      const words = query.toLowerCase().split(/\s+/).filter(Boolean)
      return flat(tree())
        .slice(1)
        .filter((bookmark) => {
          // Words contain no whitespace, so the line break keeps one from matching across the end
          // of the title and the start of the address.
          const text = `${bookmark.title}\n${bookmark.url ?? ""}`.toLowerCase()
          return (
            words.every((word) => text.includes(word)) &&
            (title === undefined || title === bookmark.title) &&
            (url === undefined || url === bookmark.url)
          )
        })
        .map(alone)
    },
    ...Object.fromEntries(
      ["create", "move", "update", "remove", "removeTree"].map((name) => [`bookmarks.${name}`, refuse]),
    ),
  }
}
