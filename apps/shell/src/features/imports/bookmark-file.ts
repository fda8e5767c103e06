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

interface Node {
  readonly type?: string
  readonly name?: string
  readonly url?: string
  readonly children?: ReadonlyArray<Node>
}

const Node: Schema.Codec<Node> = Schema.Struct({
  type: Schema.optionalKey(Schema.String),
  name: Schema.optionalKey(Schema.String),
  url: Schema.optionalKey(Schema.String),
  children: Schema.optionalKey(Schema.Array(Schema.suspend((): Schema.Codec<Node> => Node))),
})

const decode = decodeJson(
  Schema.Struct({
    roots: Schema.Struct({
      bookmark_bar: Schema.optionalKey(Node),
      other: Schema.optionalKey(Node),
      synced: Schema.optionalKey(Node),
    }),
  }),
)

const bookmarksIn = (node: Node | undefined, names: ReadonlyArray<string>): ReadonlyArray<ImportedBookmark> => {
  const folders = names.map((name, at) => ({ id: JSON.stringify(names.slice(0, at + 1)), name }))
  return (node?.children ?? []).flatMap((child): ReadonlyArray<ImportedBookmark> => {
    if (child.type === "folder" || child.children !== undefined)
      return bookmarksIn(child, [...names, child.name || "Folder"])
    const url = child.url ?? ""
    return isRemembered(url) ? [{ url, title: child.name || url, favicon: null, folders }] : []
  })
}

/** Nothing for a file that isn't one of bookmarks. */
export const parseBookmarks = (text: string, browser: ChromiumBrowser): ReadonlyArray<ImportedBookmark> | undefined => {
  const file = Option.getOrUndefined(decode(text))
  if (file === undefined) return undefined
  const { bookmark_bar, other, synced } = file.roots
  const top = importFolderName(browser)
  return [
    ...bookmarksIn(bookmark_bar, [top]),
    ...bookmarksIn(other, [top, other?.name ?? "Other Bookmarks"]),
    ...bookmarksIn(synced, [top, synced?.name ?? "Mobile Bookmarks"]),
  ]
}
