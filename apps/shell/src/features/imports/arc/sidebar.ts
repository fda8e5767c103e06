/*
 * Turns the text of a saved sidebar into favourites and spaces, both as flat lists of pages that
 * carry the folders they lie in. parseArcSidebar picks one container, indexes its items by id, and
 * walks from container ids down through childrenIds with tabsUnder, which hands pages to pageOf.
 * Decoding happens in layers: the root must fit, while each container, item and space is decoded
 * alone, so a malformed one is left out without losing its neighbours.
 */
import { type ArcFolder, type ArcItem, type ArcLibrary, type ArcSpace, isRemembered } from "@ferrune/protocol"
import { Option, Schema } from "effect"
import { decodeJson } from "../../../core/storage/saved-file.ts"
import { coloursOfSpace } from "./space-colours.ts"

const Root = Schema.Struct({ sidebar: Schema.Struct({ containers: Schema.Array(Schema.Unknown) }) })

const Container = Schema.Struct({
  spaces: Schema.Array(Schema.Unknown),
  items: Schema.Array(Schema.Unknown),
  topAppsContainerIDs: Schema.optionalKey(Schema.Array(Schema.Unknown)),
})

const Item = Schema.Struct({
  id: Schema.String,
  title: Schema.optionalKey(Schema.NullOr(Schema.String)),
  childrenIds: Schema.Array(Schema.String),
  data: Schema.Struct({ tab: Schema.optionalKey(Schema.Unknown), list: Schema.optionalKey(Schema.Unknown) }),
})

const SavedPage = Schema.Struct({
  savedURL: Schema.optionalKey(Schema.String),
  savedTitle: Schema.optionalKey(Schema.String),
})

const Space = Schema.Struct({
  id: Schema.String,
  title: Schema.optionalKey(Schema.NullOr(Schema.String)),
  containerIDs: Schema.Array(Schema.Unknown),
  customInfo: Schema.optionalKey(Schema.Record(Schema.String, Schema.Unknown)),
})

const Emoji = Schema.Struct({ iconType: Schema.Struct({ emoji_v2: Schema.String }) })

const decodeRoot = decodeJson(Root)
const decodeContainer = Schema.decodeUnknownOption(Container)
const decodeItem = Schema.decodeUnknownOption(Item)
const decodePage = Schema.decodeUnknownOption(SavedPage)
const decodeSpace = Schema.decodeUnknownOption(Space)
const decodeEmoji = Schema.decodeUnknownOption(Emoji)

type Items = ReadonlyMap<string, typeof Item.Type>

/**
 * Used to rank containers: the one with the most items and spaces together is taken as the
 * sidebar, and the others are ignored.
 */
const sizeOf = ({ items, spaces }: typeof Container.Type) => items.length + spaces.length

/**
 * The item's own title wins over the page's saved one, and the address stands in when the result
 * is empty. As ?? passes over only null and undefined, an item titled "" gets its address even if
 * savedTitle is set.
 */
const pageOf = ({ id, title, data }: typeof Item.Type, folders: ReadonlyArray<ArcFolder>): ReadonlyArray<ArcItem> => {
  const page = Option.getOrUndefined(decodePage(data.tab))
  const url = page?.savedURL ?? ""
  if (!isRemembered(url)) return []
  return [{ id, url, title: (title ?? page?.savedTitle) || url, favicon: null, folders }]
}

/** Live folders fill themselves from elsewhere. */
const isFolder = ({ list }: (typeof Item.Type)["data"]) =>
  typeof list === "object" && list !== null && !("automaticLiveFolderData" in list)

/**
 * The same seen set goes down through the recursion, so childrenIds that lead back to a container
 * already visited end there instead of looping. It also means that a folder listed twice in one
 * walk gives its pages once. The folders array is copied at each level, so siblings don't see each
 * other's folders.
 */
const tabsUnder = (
  items: Items,
  container: string,
  folders: ReadonlyArray<ArcFolder> = [],
  seen = new Set<string>(),
): ReadonlyArray<ArcItem> => {
  if (seen.has(container)) return []
  seen.add(container)
  return (items.get(container)?.childrenIds ?? []).flatMap((id): ReadonlyArray<ArcItem> => {
    const child = items.get(id)
    if (child === undefined) return []
    // The tab is tested before the list, so an item that has both counts as a page and its
    // children aren't followed.
    if (typeof child.data.tab === "object" && child.data.tab !== null) return pageOf(child, folders)
    if (!isFolder(child.data)) return []
    return tabsUnder(items, id, [...folders, { id, name: child.title ?? "Folder" }], seen)
  })
}

/**
 * The list mixes markers and ids, and the id wanted is the element right after the marker:
 * ["unpinned", "A", "pinned", "B"] gives "B". The test for -1 matters, because at + 1 would
 * otherwise pick the first element.
 */
const pinnedContainerOf = (ids: ReadonlyArray<unknown>): string | undefined => {
  const at = ids.indexOf("pinned")
  const id = at === -1 ? undefined : ids[at + 1]
  return typeof id === "string" ? id : undefined
}

const spaceOf = (items: Items, { id, title, containerIDs, customInfo }: typeof Space.Type): ArcSpace => {
  const pinned = pinnedContainerOf(containerIDs)
  return {
    id,
    title: title ?? "Space",
    icon: Option.match(decodeEmoji(customInfo), { onNone: () => null, onSome: ({ iconType }) => iconType.emoji_v2 }),
    colors: coloursOfSpace(customInfo),
    pinned: pinned === undefined ? [] : tabsUnder(items, pinned),
  }
}

/** What the sidebar holds, its icons apart; nothing for a text that is no sidebar. */
export const parseArcSidebar = (text: string): Pick<ArcLibrary, "favorites" | "spaces"> | undefined => {
  const containers = Option.match(decodeRoot(text), {
    onNone: () => [],
    onSome: ({ sidebar }) => sidebar.containers.flatMap((container) => Option.toArray(decodeContainer(container))),
  })
  // The sort is stable, so of two containers of equal size the earlier one in the file wins.
  const [main] = containers.toSorted((a, b) => sizeOf(b) - sizeOf(a))
  if (main === undefined) return undefined
  // If two items share an id, the later one replaces the earlier in the map.
  const items = new Map(main.items.flatMap((item) => Option.toArray(decodeItem(item))).map((item) => [item.id, item]))
  // Each top container is walked with a seen set of its own, so the same address can turn up more
  // than once; the filter below keeps its first place.
  const favorites = (main.topAppsContainerIDs ?? []).flatMap((id) =>
    typeof id === "string" ? tabsUnder(items, id) : [],
  )
  return {
    favorites: favorites.filter(({ url }, at) => favorites.findIndex((other) => other.url === url) === at),
    spaces: main.spaces.flatMap((space) => Option.toArray(decodeSpace(space))).map((space) => spaceOf(items, space)),
  }
}
