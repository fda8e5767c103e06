/*
 * Turns the text of a Chromium bookmarks file into a flat list in which each bookmark carries its
 * path of folders. parseBookmarks gathers the contents of the three roots under one top folder
 * named after the browser, and bookmarksOf walks them with a stack of its own instead of
 * recursion. Each waiting node keeps the folders it lies in, so no second pass is needed to work
 * out the paths.
 */
import { type ChromiumBrowser, importFolderName, isRemembered } from "@ferrune/protocol"
import { Option, Schema } from "effect"
import { decodeJson } from "../../core/storage/saved-file.ts"

export interface ImportedFolder {
  /** Names the whole path, so that it is the same for folders of the same names. */
  readonly id: string
  readonly name: string
}

export interface ImportedBookmark {
  readonly url: string
  readonly title: string
  readonly favicon: string | null
  /** Outermost first. */
  readonly folders: ReadonlyArray<ImportedFolder>
}

const Node = Schema.Struct({
  type: Schema.optionalKey(Schema.String),
  name: Schema.optionalKey(Schema.String),
  url: Schema.optionalKey(Schema.String),
  // A file may nest them deeper than anything that calls itself can follow.
  children: Schema.optionalKey(Schema.Array(Schema.Unknown)),
})

const decodeNode = Schema.decodeUnknownOption(Node)

const decode = decodeJson(
  Schema.Struct({
    roots: Schema.Struct({
      bookmark_bar: Schema.optionalKey(Node),
      other: Schema.optionalKey(Node),
      synced: Schema.optionalKey(Node),
    }),
  }),
)

interface Placed {
  readonly node: unknown
  readonly folders: ReadonlyArray<ImportedFolder>
}

/**
 * The id is the JSON of all names down to this folder, so Work within Home has the id
 * ["Home","Work"]. Quoting keeps names that contain a separator apart, and folders of equal paths
 * share an id even if they stand apart in the file.
 */
const within = (folders: ReadonlyArray<ImportedFolder>, name: string): ReadonlyArray<ImportedFolder> => [
  ...folders,
  { id: JSON.stringify([...folders.map((folder) => folder.name), name]), name },
]

const contentsOf = (node: typeof Node.Type | undefined, folders: Placed["folders"]): ReadonlyArray<Placed> =>
  (node?.children ?? []).map((child) => ({ node: child, folders }))

/** In the order of the file. */
const bookmarksOf = (top: ReadonlyArray<Placed>): ReadonlyArray<ImportedBookmark> | undefined => {
  const bookmarks: Array<ImportedBookmark> = []
  // The stack is popped from its end, so what goes in is reversed to come out in file order. With
  // a, a folder of b and c, then d: a comes out, the folder puts c and then b on top of d, and the
  // result is a, b, c, d.
  const waiting = top.toReversed()
  for (let next = waiting.pop(); next !== undefined; next = waiting.pop()) {
    const { folders } = next
    const node = Option.getOrUndefined(decodeNode(next.node))
    // One node that doesn't decode gives up the whole file rather than a part of it.
    if (node === undefined) return undefined
    const { name, url = "" } = node
    // Children make a node a folder even without the type, and the type does so even without
    // children, which then adds nothing. An empty folder leaves no trace, since folders appear
    // only on bookmarks.
    if (node.type === "folder" || node.children !== undefined)
      for (const child of contentsOf(node, within(folders, name || "Folder")).toReversed()) waiting.push(child)
    else if (isRemembered(url)) bookmarks.push({ url, title: name || url, favicon: null, folders })
  }
  return bookmarks
}

/** Nothing for a file that isn't one of bookmarks. */
export const parseBookmarks = (text: string, browser: ChromiumBrowser): ReadonlyArray<ImportedBookmark> | undefined => {
  const file = Option.getOrUndefined(decode(text))
  if (file === undefined) return undefined
  const { bookmark_bar, other, synced } = file.roots
  const top = within([], importFolderName(browser))
  // The bar's contents lie directly in the top folder, while the other two roots get a folder of
  // their own within it.
  return bookmarksOf([
    ...contentsOf(bookmark_bar, top),
    ...contentsOf(other, within(top, other?.name ?? "Other Bookmarks")),
    ...contentsOf(synced, within(top, synced?.name ?? "Mobile Bookmarks")),
  ])
}
