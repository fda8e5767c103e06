/*
 * Keeps the context menu items of extensions, decides which fit the place that was clicked and
 * reports clicks to the extension. The calls change the list in the extension's `kept` values, and
 * `shown` reads it each time a menu is drawn, turning the flat records into a tree. Each drawn
 * item carries a `run` that remembers its place; running it switches a checkbox or radio item and
 * then sends `contextMenus.onClicked`. New lists replace old ones and no record is changed in
 * place, which lets a click still know the earlier state.
 */
import type { ContextMenuRequest } from "@ferrune/engine"
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import { matchesPattern } from "../shared/match-pattern.ts"
import { shownText } from "../shared/shown-text.ts"
import type { ApiFunctions } from "./api.ts"

export interface MenuItemRecord {
  readonly id: string | number
  readonly title?: string
  readonly type?: "normal" | "checkbox" | "radio" | "separator"
  readonly parentId?: string | number
  readonly contexts?: string | ReadonlyArray<string>
  readonly documentUrlPatterns?: ReadonlyArray<string>
  readonly targetUrlPatterns?: ReadonlyArray<string>
  readonly checked?: boolean
  readonly enabled?: boolean
  readonly visible?: boolean
}

/** An item as it is to be drawn. */
export interface ShownItem {
  readonly item: MenuItemRecord
  readonly label: string
  readonly items: ReadonlyArray<ShownItem>
  readonly run: () => void
}

/** As many as Chromium shows. A menu has to come at once, whatever an extension put there. */
const MOST_SHOWN = 1_000
/**
 * Counted from 1 at the top, so items of the tenth level are drawn and those below them are left
 * out.
 */
const DEEPEST = 10

interface MenuPage {
  readonly here: string
}

/** What was clicked. On the toolbar button there is no request. */
interface MenuPlace<Page extends MenuPage = MenuPage> {
  readonly page: Page
  readonly request: ContextMenuRequest | undefined
}

interface MenuFrame {
  readonly frameId: number
  readonly url: string
}

type PlaceInFrame<Page extends MenuPage = MenuPage> = MenuPlace<Page> & { readonly frame: MenuFrame | undefined }

const contextsOf = ({ request, frame }: PlaceInFrame): ReadonlySet<string> => {
  if (request === undefined) return new Set(["action", "browser_action"])
  const { linkUrl, sourceUrl, image, editable, selection } = request
  // A source that is no image counts as both video and audio, as the request doesn't tell these
  // apart.
  const found = [
    linkUrl && "link",
    sourceUrl && (image ? "image" : "video"),
    sourceUrl && !image && "audio",
    editable && "editable",
    selection && "selection",
  ].filter((context) => typeof context === "string" && context !== "") as ReadonlyArray<string>
  // `page` is there only when nothing more particular was clicked. A linked image in a frame gives
  // `all`, `frame`, `link` and `image`, so an item meant for `page` stays away. The main frame has
  // the id 0 and adds no `frame`.
  return new Set(["all", ...(frame?.frameId ? ["frame"] : []), ...(found.length === 0 ? ["page"] : found)])
}

const isShown = (item: MenuItemRecord, place: PlaceInFrame): boolean => {
  const here = contextsOf(place)
  // On a linked image the patterns are compared with the link and not with the image's address.
  const target = place.request?.linkUrl || place.request?.sourceUrl || ""
  const matches = (patterns: ReadonlyArray<string> | undefined, url: string) =>
    !patterns?.length || patterns.some((pattern) => matchesPattern(pattern, url))
  // Document patterns are held against the frame's own address where it is known, so an item for
  // one site can appear in its frame on another. Target patterns count only when there is a link
  // or a source. An item that names no contexts is one for `page`.
  return (
    item.visible !== false &&
    [item.contexts ?? "page"].flat().some((context) => here.has(context)) &&
    matches(item.documentUrlPatterns, place.frame?.url ?? place.page.here) &&
    (target === "" || matches(item.targetUrlPatterns, target))
  )
}

/**
 * Takes the item as it is after the click, so `checked` is the new state, while `wasChecked` has
 * to be passed in from before.
 */
const clickInfo = (item: MenuItemRecord, { page, request, frame }: PlaceInFrame, wasChecked: boolean): object => ({
  menuItemId: item.id,
  ...(item.parentId === undefined ? {} : { parentMenuItemId: item.parentId }),
  editable: request?.editable ?? false,
  frameId: frame?.frameId ?? 0,
  ...(frame?.frameId ? { frameUrl: frame.url } : {}),
  pageUrl: page.here,
  ...(request?.linkUrl ? { linkUrl: request.linkUrl } : {}),
  ...(request?.sourceUrl ? { srcUrl: request.sourceUrl, mediaType: request.image ? "image" : "video" } : {}),
  ...(request?.selection ? { selectionText: request.selection } : {}),
  ...(item.type === "checkbox" || item.type === "radio" ? { checked: item.checked === true, wasChecked } : {}),
})

interface MenusOptions<Page extends MenuPage> {
  readonly pressed: (extension: LoadedExtension, page: Page) => object
  /**
   * Asked when the menu is drawn and again at the click. Undefined at the click means that the
   * frame is no longer the one shown, and the click is dropped.
   */
  readonly frameOf: (page: Page, request: ContextMenuRequest) => MenuFrame | undefined
}

export const makeMenus = <Page extends MenuPage>({ pressed, frameOf }: MenusOptions<Page>) => {
  const change = ({ kept }: LoadedExtension, menus: ReadonlyArray<MenuItemRecord>) => kept.change({ menus })

  /** One of those that stand together is always chosen. */
  const withChoice = (menus: ReadonlyArray<MenuItemRecord>, added: MenuItemRecord): ReadonlyArray<MenuItemRecord> => {
    if (added.type !== "radio") return [...menus, added]
    // Radio items form one group per parent, wherever in the list they stand and whatever lies
    // between them.
    const isRival = (other: MenuItemRecord) => other.type === "radio" && other.parentId === added.parentId
    // The first of a group is chosen even when it didn't ask to be; later ones come unchosen, as
    // the group already has its choice.
    if (!added.checked) return [...menus, { ...added, checked: !menus.some(isRival) }]
    return [...menus.map((other) => (isRival(other) ? { ...other, checked: false } : other)), added]
  }

  const toggle = (extension: LoadedExtension, item: MenuItemRecord): MenuItemRecord => {
    if (item.type !== "checkbox" && item.type !== "radio") return item
    // A checkbox changes sides, but a radio item is always on after a click, even when it was
    // before.
    const toggled = { ...item, checked: item.type === "radio" || !item.checked }
    const isRival = (other: MenuItemRecord) =>
      item.type === "radio" && other.type === "radio" && other.parentId === item.parentId
    // The switched item and its rivals are written in one change, so no list with two chosen items
    // or none is kept in between. The current list is used, not the one from when the menu was
    // drawn.
    change(
      extension,
      extension.kept.values.menus.map((other) =>
        other.id === item.id ? toggled : isRival(other) ? { ...other, checked: false } : other,
      ),
    )
    return toggled
  }

  const click = (extension: LoadedExtension, item: MenuItemRecord, place: PlaceInFrame<Page>) => {
    // The page may have exchanged what the user saw under the open menu.
    if (place.request && !frameOf(place.page, place.request)) return
    // Only reached when the frame still stands, so a dropped click neither calls `pressed` nor
    // switches the item.
    const tab = pressed(extension, place.page)
    extension.tellOfUser(
      "contextMenus.onClicked",
      clickInfo(toggle(extension, item), place, item.checked === true),
      tab,
    )
  }

  const shown = (extension: LoadedExtension, { page, request }: MenuPlace<Page>): ReadonlyArray<ShownItem> => {
    const place = { page, request, frame: request && frameOf(page, request) }
    // Shortened once for the whole menu, before it is put into labels, since a title may contain
    // `%s` many times.
    const selection = shownText(request?.selection ?? "")
    // Filtering comes before the cut, so items that don't fit here take no room from those that
    // do. An item whose parent was left out is never reached from the top and isn't drawn either.
    const menus = extension.kept.values.menus.filter((item) => isShown(item, place)).slice(0, MOST_SHOWN)
    // Builds one level and calls itself for the next. In a title `&File` becomes `File` and `&&`
    // becomes `&`; this happens before the selection goes in, so an ampersand in the selected text
    // stays. The selection is inserted by a function because a string would have its `$&`
    // expanded.
    const within = (parentId: string | number | undefined, depth: number): ReadonlyArray<ShownItem> =>
      menus
        .filter((item) => item.parentId === parentId && depth <= DEEPEST)
        .map((item) => ({
          item,
          label: shownText((item.title ?? "").replace(/&(.)/g, "$1").replaceAll("%s", () => selection)),
          items: within(item.id, depth + 1),
          run: () => click(extension, item, place),
        }))
    return within(undefined, 1)
  }

  const api: ApiFunctions = {
    "contextMenus.create": ({ extension }, item: MenuItemRecord) => {
      const { menus } = extension.kept.values
      if (menus.some(({ id }) => id === item.id)) throw new Error(`Cannot create item with duplicate id ${item.id}`)
      // The parent has to be created before its children.
      if (item.parentId !== undefined && !menus.some(({ id }) => id === item.parentId))
        throw new Error(`Cannot find menu item with id ${item.parentId}`)
      if (item.type !== "separator" && !item.title)
        throw new Error("All menu items except for separators must have a title")
      change(extension, withChoice(menus, item))
    },
    "contextMenus.update": ({ extension }, id: string | number, part: Partial<MenuItemRecord>) => {
      const { menus } = extension.kept.values
      if (!menus.some((item) => item.id === id)) throw new Error(`Cannot find menu item with id ${id}`)
      // The id is written last, so an update can't rename an item, while fields that it doesn't
      // name keep their value.
      change(
        extension,
        menus.map((item) => (item.id === id ? { ...item, ...part, id } : item)),
      )
    },
    "contextMenus.remove": ({ extension }, id: string | number) => {
      const { menus } = extension.kept.values
      if (!menus.some((item) => item.id === id)) throw new Error(`Cannot find menu item with id ${id}`)
      const gone = new Set([id])
      // The set grows during the walk, so children of children go too: with 1, then 2 under 1,
      // then 3 under 2, removing 1 takes all three.
      for (const item of menus) if (item.parentId !== undefined && gone.has(item.parentId)) gone.add(item.id)
      change(
        extension,
        menus.filter((item) => !gone.has(item.id)),
      )
    },
    "contextMenus.removeAll": ({ extension }) => change(extension, []),
  }
  return { api, shown }
}
