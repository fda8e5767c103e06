import { capturePng } from "@ferrune/platform"
import { matchesPattern } from "../manifest/match-pattern.ts"
import type { PartitionContext } from "../partition-context.ts"
import { MAIN_WINDOW, type TrackedPage } from "../tabs.ts"
import type { ApiFunctions, Caller } from "./api.ts"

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
}

interface Wanted {
  readonly url?: string
  readonly active?: boolean
  readonly selected?: boolean
  readonly highlighted?: boolean
  readonly muted?: boolean
}

const isThisWindow = (id: number | undefined) => id === undefined || id === MAIN_WINDOW || id === -2

/** Titles are asked for with `*` for anything. */
const matchesTitle = (wanted: string, title: string) =>
  new RegExp(
    `^${wanted
      .replace(/[.+^${}()|[\]\\]/g, "\\$&")
      .replaceAll("*", ".*")
      .replaceAll("?", ".")}$`,
    "s",
  ).test(title)

/** The extension's own pages may be named without their origin. */
export const resolveUrl = ({ extension }: Caller, url: string): string => {
  const address = URL.parse(url, `${extension.origin}/`)?.href
  if (address === undefined) throw new Error(`Invalid url: "${url}".`)
  if (/^(javascript|data):/i.test(address)) throw new Error(`Cannot open "${url}".`)
  return address
}

export const tabsApi = ({ tabs, handlers, worlds }: PartitionContext): ApiFunctions => {
  const describe = ({ extension }: Caller, tab: TrackedPage) => tabs.describe(tab, extension)
  const active = () => {
    if (tabs.active === undefined) throw new Error("There is no active tab.")
    return tabs.active
  }
  /** Many functions take the active tab when none is named. */
  const named = (id: number | null | undefined) => (typeof id === "number" ? tabs.get(id) : active())

  const isWanted = ({ extension }: Caller, query: Query, tab: TrackedPage): boolean => {
    const { page, isActive } = tab
    const is = (wanted: boolean | undefined, value: boolean) => wanted === undefined || wanted === value
    const needsSight = query.url !== undefined || query.title !== undefined
    if (needsSight && !tabs.maySee(tab, extension)) return false
    return (
      is(query.active, isActive) &&
      is(query.highlighted, isActive) &&
      is(query.audible, page.isAudible) &&
      is(query.muted, page.isMuted) &&
      is(query.pinned, false) &&
      is(query.discarded, false) &&
      isThisWindow(query.windowId) &&
      (query.windowType ?? "normal") === "normal" &&
      (query.groupId ?? -1) === -1 &&
      (query.index === undefined || tabs.listed[query.index] === tab) &&
      (query.status === undefined || (query.status === "loading") === page.isLoading) &&
      (query.title === undefined || matchesTitle(query.title, page.title)) &&
      (query.url === undefined || [query.url].flat().some((pattern) => matchesPattern(pattern, page.url)))
    )
  }

  const change = (caller: Caller, tab: TrackedPage, wanted: Wanted) => {
    const { page } = tab
    if (wanted.url !== undefined) void page.load(resolveUrl(caller, wanted.url))
    if (wanted.active ?? wanted.selected ?? wanted.highlighted) handlers.selectTab(page)
    if (wanted.muted !== undefined) page.setMuted(wanted.muted)
    return describe(caller, tab)
  }

  return {
    "tabs.get": (caller, id: number) => describe(caller, tabs.get(id)),
    "tabs.getCurrent": (caller) => {
      const own = tabs.listed.find(({ page }) => page.url !== "" && page.url === caller.url)
      return own && describe(caller, own)
    },
    "tabs.query": (caller, query: Query = {}) =>
      tabs.listed.filter((tab) => isWanted(caller, query, tab)).map((tab) => describe(caller, tab)),
    "tabs.create": (caller, { url = "about:blank", active = true }: Wanted = {}) => {
      const page = handlers.createTab(resolveUrl(caller, url), active)
      const tab = tabs.track(page)
      // It has no address yet, which the extension knows anyway.
      return { ...describe(caller, tab), pendingUrl: resolveUrl(caller, url), active }
    },
    "tabs.update": (caller, ...args: ReadonlyArray<number | Wanted | null>) =>
      typeof args[0] === "number" || args[0] === null
        ? change(caller, named(args[0]), (args[1] ?? {}) as Wanted)
        : change(caller, active(), (args[0] ?? {}) as Wanted),
    "tabs.remove": (_, ids: number | ReadonlyArray<number>) => {
      for (const tab of [ids].flat().map((id) => tabs.get(id))) handlers.removeTab(tab.page)
    },
    "tabs.reload": (_, ...args: ReadonlyArray<number | { bypassCache?: boolean } | null>) => {
      const options = args.find((argument) => typeof argument === "object" && argument !== null)
      named(args.find((argument) => typeof argument === "number")).page.reload(
        (options as { bypassCache?: boolean } | undefined)?.bypassCache,
      )
    },
    "tabs.duplicate": (caller, id: number) =>
      describe(caller, tabs.track(handlers.createTab(tabs.get(id).page.url, true))),
    "tabs.goBack": (_, id?: number) => named(id).page.step(-1),
    "tabs.goForward": (_, id?: number) => named(id).page.step(1),
    "tabs.highlight": (caller, { tabs: places }: { tabs: number | ReadonlyArray<number> }) => {
      const tab = tabs.listed[[places].flat()[0] ?? -1]
      if (tab === undefined) throw new Error(`No tab at index: ${[places].flat()[0]}.`)
      handlers.selectTab(tab.page)
      return { id: MAIN_WINDOW, tabs: tabs.listed.map((one) => describe(caller, one)) }
    },
    "tabs.getZoom": (_, id?: number) => named(id).page.zoom,
    "tabs.setZoom": (_, ...args: ReadonlyArray<number>) =>
      args.length > 1 ? named(args[0]).page.setZoom(args[1] || 1) : active().page.setZoom(args[0] || 1),
    "tabs.getZoomSettings": () => ({ mode: "automatic", scope: "per-tab", defaultZoomFactor: 1 }),
    "tabs.detectLanguage": async ({ extension }, id?: number) => {
      const { page } = named(id)
      const world = page.frame && (await worlds.enter(extension, page, page.frame.tree.main))
      return (world && (await worlds.run(world, "document.documentElement.lang"))) || "und"
    },
    "tabs.captureVisibleTab": async ({ extension }, ...args: ReadonlyArray<unknown>) => {
      const { page } = active()
      if (!extension.reachesPage(page.id, page.url))
        throw new Error("Either the '<all_urls>' or 'activeTab' permission is required.")
      const { format = "jpeg", quality = 92 } = (args.find((one) => typeof one === "object" && one !== null) ?? {}) as {
        format?: string
        quality?: number
      }
      const picture = await capturePng(page)
      if (picture === undefined) throw new Error("The tab could not be pictured.")
      if (format === "png") return `data:image/png;base64,${Buffer.from(picture).toString("base64")}`
      const { default: sharp } = await import("sharp")
      const jpeg = await sharp(picture).flatten({ background: "#fff" }).jpeg({ quality }).toBuffer()
      return `data:image/jpeg;base64,${jpeg.toString("base64")}`
    },
  }
}
