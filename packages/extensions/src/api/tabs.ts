/*
 * Serves the extension calls that look up, open, change, move and picture tabs. Calls reach a tab
 * through the caller's `tabs`, do their work on it and often answer with `tell()`, taken last so
 * that it shows the outcome. `windowOf` and `resolveUrl` stand in front as gates: they turn what
 * the extension passes into a usable window id or full address, or throw before a tab is touched.
 * `tabs.query` filters through `isWanted`, and `tabs.update` hands its work to `change`.
 */
import { MAIN_WINDOW } from "../extension/window-id.ts"
import { isPattern, matchesGlob, matchesPattern } from "../shared/match-pattern.ts"
import type { ApiFunctions, Caller } from "./api.ts"

type Tab = ReturnType<Caller["tabs"]["get"]>

interface Query {
  readonly active?: boolean
  readonly highlighted?: boolean
  readonly audible?: boolean
  readonly muted?: boolean
  readonly pinned?: boolean
  readonly currentWindow?: boolean
  readonly lastFocusedWindow?: boolean
  readonly windowId?: number
  readonly windowType?: string
  readonly index?: number
  readonly status?: string
  readonly title?: string
  readonly url?: string | ReadonlyArray<string>
  readonly groupId?: number
  readonly discarded?: boolean
  readonly frozen?: boolean
  readonly autoDiscardable?: boolean
  readonly splitViewId?: number
}

interface Wanted {
  readonly url?: string
  readonly active?: boolean
  readonly selected?: boolean
  readonly highlighted?: boolean
  readonly muted?: boolean
  readonly pinned?: boolean
  readonly openerTabId?: number
  readonly autoDiscardable?: boolean
}

interface New extends Wanted {
  readonly index?: number
  readonly windowId?: number
}

interface ZoomSettings {
  readonly mode?: string
  readonly scope?: string
}

type Ids = number | ReadonlyArray<number>

const WINDOW_OF_CALLER = -2
const ANY_WINDOW = -1

/** Fails when the extension knows none of that number. Without one it is the window of the calling page. */
export const windowOf = ({ extension, tabs }: Caller, id: number = WINDOW_OF_CALLER): number => {
  if (id === WINDOW_OF_CALLER) return extension.windows.of(tabs.own()?.id)
  // The main window is accepted without a lookup; other numbers must be among the extension's own
  // windows.
  if (id !== MAIN_WINDOW && extension.windows.get(id) === undefined) throw new Error(`No window with id: ${id}.`)
  return id
}

/** The extension's own pages may be named without their origin. */
export const resolveUrl = ({ extension }: Caller, url: string): string => {
  // A complete address ignores the base: `popup.html` lands below the extension's origin,
  // `about:blank` stays as it is.
  const address = URL.parse(url, `${extension.origin}/`)?.href
  if (address === undefined) throw new Error(`Invalid url: "${url}".`)
  // Files are the user's alone: no site that was granted includes them.
  if (/^(javascript|(view-source:)*file):/i.test(address)) throw new Error(`Cannot open "${url}".`)
  return address
}

/** Chromium takes these too, and they fit no page that is told of. */
const BROWSERS_OWN = /^(about:|chrome:\/\/)/

/**
 * Each field of the query must hold for the tab, through its entry in `tests` or, without one, by
 * strict equality with what `tell()` gives. `{ pinned: true, windowType: "popup" }` matches no
 * tab, since only `normal` passes.
 */
const isWanted = (caller: Caller, query: Query, tab: Tab): boolean => {
  const wanted = Object.entries(query)
  if (wanted.length === 0) return true
  const seen = tab.tell() as Readonly<Record<string, unknown>>
  const tests: Readonly<Record<string, (value: never) => boolean>> = {
    // Passes on true because `tabs.query` has by then narrowed the tabs to `inFront()`. False
    // matches no tab at all.
    currentWindow: (value: boolean) => value,
    lastFocusedWindow: (value: boolean) => value,
    // Minus one fits every tab; minus two becomes the caller's window in `windowOf`.
    windowId: (value: number) => value === ANY_WINDOW || windowOf(caller, value) === seen.windowId,
    windowType: (value: string) => value === "normal",
    muted: (value: boolean) => (seen.mutedInfo as { muted: boolean }).muted === value,
    title: (value: string) => typeof seen.title === "string" && matchesGlob(value, seen.title),
    url: (value: string | ReadonlyArray<string>) => {
      const { url } = seen
      // An empty list of patterns asks for nothing, so it excludes no tab.
      if (value.length === 0) return true
      return typeof url === "string" && [value].flat().some((pattern) => matchesPattern(pattern, url))
    },
  }
  return wanted.every(([name, value]) => (tests[name] ? tests[name](value as never) : seen[name] === value))
}

const NEW_TAB = /^chrome:\/\/newtab\b/i
/** What another application opens: the extension would take any tab that it is given for its own, and close it. */
const NO_TAB = { id: -1, index: -1, windowId: MAIN_WINDOW, active: false, highlighted: false, pinned: false }

/**
 * Loading starts first but is awaited last, so muting, pinning and selecting don't wait for the
 * page. `resolveUrl` throws before any of them, which leaves the tab unchanged on a bad address.
 */
const change = async (caller: Caller, tab: Tab, wanted: Wanted): Promise<object> => {
  if (wanted.autoDiscardable === false) throw new Error("Tabs can't be kept from sleeping in this browser.")
  const started = wanted.url === undefined ? undefined : tab.lead(resolveUrl(caller, wanted.url))
  if (wanted.muted !== undefined) tab.setMuted(wanted.muted)
  if (wanted.pinned !== undefined) tab.pin(wanted.pinned)
  if (wanted.openerTabId !== undefined) tab.setOpener(wanted.openerTabId)
  // The first of the three that is set decides: `active: false` with `highlighted: true` selects
  // nothing. False never deselects.
  if (wanted.active ?? wanted.selected ?? wanted.highlighted) tab.select()
  await started
  return tab.tell()
}

const toJpeg = async (picture: Uint8Array, quality: number): Promise<Uint8Array> => {
  const { default: sharp } = await import("sharp")
  // JPEG knows no transparency, so clear parts are laid on white.
  return sharp(picture).flatten({ background: "#fff" }).jpeg({ quality }).toBuffer()
}

interface PictureOptions {
  readonly format?: string
  readonly quality?: number
}

export const TABS_API: ApiFunctions = {
  "tabs.get": ({ tabs }, id: number) => tabs.get(id).tell(),
  "tabs.getCurrent": ({ tabs }) => tabs.own()?.tell(),
  "tabs.query": (caller, query: Query = {}) => {
    const { tabs } = caller
    const damaged = [query.url ?? []].flat().find((pattern) => !isPattern(pattern) && !BROWSERS_OWN.test(pattern))
    if (damaged !== undefined) throw new Error(`Invalid url pattern '${damaged}'`)
    const from = query.currentWindow || query.lastFocusedWindow ? tabs.inFront() : tabs.everywhere()
    return from.filter((tab) => isWanted(caller, query, tab)).map((tab) => tab.tell())
  },
  "tabs.create": (caller, wanted: New = {}) => {
    const { url = "about:blank", active: isActive = wanted.selected ?? true, index, pinned, openerTabId } = wanted
    windowOf(caller, wanted.windowId)
    const address = resolveUrl(caller, url)
    // Such an address opens no tab: the one that `named` gives without an id is led there,
    // unawaited, and the extension gets an answer with id -1.
    if (caller.tabs.isOutside(address)) {
      void caller.tabs.named(undefined).lead(address)
      return { ...NO_TAB, pendingUrl: address }
    }
    // Looked up before opening, so that a failing lookup leaves no new tab behind.
    const opener = typeof openerTabId === "number" ? caller.tabs.get(openerTabId) : undefined
    // The blank page takes the place of the new tab page, while `pendingUrl` below still gives the
    // address that was asked for.
    const tab = caller.tabs.open(NEW_TAB.test(address) ? "about:blank" : address, isActive)
    if (opener) tab.setOpener(opener.id)
    if (pinned) tab.pin(true)
    // As in Chromium, where each comes after the last: a session would be restored upside down.
    const isBehind = !isActive && opener === undefined && !pinned
    // A given index wins, even 0; a background tab without opener or pin goes to -1, the end.
    if (typeof index === "number" || isBehind) tab.move(index ?? -1)
    // It has no address yet, which the extension knows anyway.
    return { ...tab.tell(), pendingUrl: address, active: isActive }
  },
  "tabs.update": (caller, id: number | undefined, wanted: Wanted) => change(caller, caller.tabs.named(id), wanted),
  "tabs.remove": ({ tabs }, ids: Ids) => {
    // The whole list is looked up before the first tab closes, so a failing lookup closes none.
    for (const tab of [ids].flat().map((id) => tabs.get(id))) tab.close()
  },
  "tabs.move": (caller, ids: Ids, { index, windowId }: { index: number; windowId?: number }) => {
    const { tabs } = caller
    const to = windowId === undefined ? undefined : windowOf(caller, windowId)
    if (!Number.isInteger(index) || index < -1) throw new Error("Invalid value for index.")
    const moving = [ids].flat().map((id) => tabs.get(id))
    // Index 3 with three tabs gives places 3, 4 and 5. With -1 each goes to the end in turn, which
    // keeps their order.
    for (const [at, tab] of moving.entries()) tab.move(index === -1 ? -1 : index + at, to)
    // Told only after the last move, since a later move can shift an earlier tab.
    const moved = moving.map((tab) => tab.tell())
    return moved.length === 1 ? moved[0] : moved
  },
  "tabs.reload": ({ tabs }, id?: number, options?: { bypassCache?: boolean }) =>
    tabs.named(id).reload(options?.bypassCache),
  "tabs.duplicate": ({ tabs }, id: number) => {
    const copy = tabs.get(id).duplicate()
    return copy === undefined ? undefined : tabs.get(copy).tell()
  },
  "tabs.discard": ({ tabs }, id?: number) => {
    const tab = typeof id === "number" ? tabs.get(id) : tabs.oldest()
    if (tab === undefined) throw new Error("Cannot find a tab to discard.")
    tab.sleep()
    return tab.tell()
  },
  "tabs.goBack": async ({ tabs }, id?: number) => {
    if (!(await tabs.named(id).step(-1))) throw new Error("Cannot find a previous page in history.")
  },
  "tabs.goForward": async ({ tabs }, id?: number) => {
    if (!(await tabs.named(id).step(1))) throw new Error("Cannot find a next page in history.")
  },
  "tabs.highlight": (caller, { tabs: places, windowId }: { tabs: Ids; windowId?: number }) => {
    const { tabs } = caller
    windowOf(caller, windowId)
    // Only the first place counts. An empty list gives -1, which no array holds, and so the error
    // below.
    const [index = -1] = [places].flat()
    const tab = tabs.listed()[index]
    if (tab === undefined) throw new Error(`No tab at index: ${index}.`)
    tab.select()
    return { id: MAIN_WINDOW, tabs: tabs.listed().map((one) => one.tell()) }
  },
  "tabs.getZoom": ({ tabs }, id?: number) => tabs.named(id).zoom(),
  "tabs.setZoom": ({ tabs }, id: number | undefined, factor: number) => tabs.named(id).setZoom(factor || 1),
  "tabs.getZoomSettings": () => ({ mode: "automatic", scope: "per-tab", defaultZoomFactor: 1 }),
  "tabs.setZoomSettings": (_, __: number | undefined, settings: ZoomSettings) => {
    const { mode = "automatic", scope = "per-tab" } = settings
    if (mode !== "automatic" || scope !== "per-tab") throw new Error("Each tab has its own zoom in this browser.")
  },
  "tabs.detectLanguage": ({ tabs }, id?: number) => tabs.named(id).language(),
  "tabs.captureVisibleTab": async (caller, window?: number, options: PictureOptions = {}) => {
    const { format = "jpeg", quality = 92 } = options
    // A window of the extension's own gives its first tab; where there is none, `named` chooses as
    // it does without an id.
    const [moved] = caller.extension.windows.get(windowOf(caller, window))?.tabs ?? []
    const picture = await caller.tabs.named(moved).picture()
    // Any format but `png` is answered as JPEG, with quality 92 unless told otherwise; quality has
    // no effect on PNG.
    const isPng = format === "png"
    const bytes = isPng ? picture : await toJpeg(picture, quality)
    return `data:image/${isPng ? "png" : "jpeg"};base64,${Buffer.from(bytes).toString("base64")}`
  },
}
