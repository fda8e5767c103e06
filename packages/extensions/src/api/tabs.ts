import { capturePng } from "@ferrune/platform"
import type { PartitionContext } from "../partition-context.ts"
import { isPattern, matchesPattern } from "../shared/match-pattern.ts"
import { type AwakeTab, type ExtensionTab, MAIN_WINDOW, type Tabs } from "../tabs.ts"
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
const isThisWindow = (id: number | null | undefined) =>
  id === undefined || id === null || id === MAIN_WINDOW || id === WINDOW_OF_CALLER

export const checkWindow = (id: number | null | undefined): void => {
  if (!isThisWindow(id)) throw new Error(`No window with id: ${id}.`)
}

/** For what would take a tab out of its place in the sidebar. */
export const checkPlace = (tabs: Tabs, tab: ExtensionTab): void => {
  if (tabs.isUsers(tab)) throw new Error("The user's pinned tabs stay where they are in this browser.")
}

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

const LONGEST_SAMPLE = 10_000

interface Detected {
  readonly languages: ReadonlyArray<{ readonly language: string }>
}

export const tabsApi = ({ tabs, handlers, profile, worlds, runInBrowser }: PartitionContext): ApiFunctions => {
  const describe = ({ extension }: Caller, tab: ExtensionTab): object => tabs.describe(tab, extension)
  const again = (caller: Caller, { id }: ExtensionTab) => describe(caller, tabs.known(id))
  const active = (): AwakeTab => {
    if (tabs.active === undefined) throw new Error("There is no active tab.")
    return tabs.active
  }
  /** Many functions take the active tab when none is named. */
  const named = (id: number | null | undefined): AwakeTab => (typeof id === "number" ? tabs.get(id) : active())
  const inSidebar = (id: number) => {
    const tab = tabs.known(id)
    if (tab.row === undefined) throw new Error(`No tab with id: ${id}.`)
    return { ...tab, row: tab.row }
  }

  const select = ({ page, row }: ExtensionTab) => {
    if (page) handlers.selectTab(page)
    else if (row) profile.tabs.select(row.id)
  }

  const isWanted = ({ extension }: Caller, query: Query, tab: ExtensionTab): boolean => {
    const wanted = Object.entries(query).filter(([, value]) => value !== undefined && value !== null)
    if (wanted.length === 0) return true
    const seen = tabs.describe(tab, extension) as Readonly<Record<string, unknown>>
    const tests: Readonly<Record<string, (value: never) => boolean>> = {
      currentWindow: (value: boolean) => value,
      lastFocusedWindow: (value: boolean) => value,
      windowId: isThisWindow,
      windowType: (value: string) => value === "normal",
      muted: (value: boolean) => (tab.page?.isMuted ?? false) === value,
      title: (value: string) => typeof seen.title === "string" && matchesTitle(value, seen.title),
      url: (value: string | ReadonlyArray<string>) => {
        const { url } = seen
        return typeof url === "string" && [value].flat().some((pattern) => matchesPattern(pattern, url))
      },
    }
    return wanted.every(([name, value]) => (tests[name] ? tests[name](value as never) : seen[name] === value))
  }

  const change = (caller: Caller, tab: ExtensionTab, wanted: Wanted) => {
    const { page, row } = tab
    if (wanted.autoDiscardable === false) throw new Error("Tabs can't be kept from sleeping in this browser.")
    if (wanted.url !== undefined) {
      const url = resolveUrl(caller, wanted.url)
      if (row) profile.tabs.load(row.id, url)
      else void page?.load(url)
    }
    if (wanted.muted !== undefined) page?.setMuted(wanted.muted)
    if (row && wanted.pinned !== undefined) {
      if (!wanted.pinned) checkPlace(tabs, tab)
      tabs.pin(row.id, wanted.pinned)
    }
    if (row && wanted.openerTabId !== undefined) profile.tabs.setOpener(row.id, inSidebar(wanted.openerTabId).row.id)
    if (wanted.active ?? wanted.selected ?? wanted.highlighted) select(tab)
    return again(caller, tab)
  }

  const move = (caller: Caller, ids: Ids, { index, windowId }: { index: number; windowId?: number }) => {
    checkWindow(windowId)
    if (!Number.isInteger(index) || index < -1) throw new Error("Invalid value for index.")
    const moving = [ids].flat().map(inSidebar)
    const last = tabs.places.size - 1
    for (const [at, tab] of moving.entries())
      if (!tabs.isUsers(tab)) profile.tabs.move(tab.row.id, index === -1 ? last : index + at)
    const moved = moving.map((tab) => again(caller, tab))
    return moved.length === 1 ? moved[0] : moved
  }

  const textOf = async (caller: Caller, { page }: AwakeTab): Promise<string> => {
    const world = page.frame && (await worlds.enter(caller.extension, page, page.frame.tree.main))
    const text = world && (await worlds.run(world, `document.body?.innerText.slice(0, ${LONGEST_SAMPLE})`))
    return typeof text === "string" ? text : ""
  }

  return {
    "tabs.get": (caller, id: number) => describe(caller, tabs.known(id)),
    "tabs.getCurrent": (caller) => {
      const own = tabs.listed.find(({ page }) => page !== undefined && page.url !== "" && page.url === caller.url)
      return own && describe(caller, own)
    },
    "tabs.query": (caller, query: Query = {}) => {
      const damaged = [query?.url ?? []].flat().find((pattern) => !isPattern(pattern))
      if (damaged !== undefined) throw new Error(`Invalid url pattern '${damaged}'`)
      const from = query?.currentWindow || query?.lastFocusedWindow ? tabs.inFront : tabs.listed
      return from.filter((tab) => isWanted(caller, query ?? {}, tab)).map((tab) => describe(caller, tab))
    },
    "tabs.create": (caller, wanted: New = {}) => {
      const { url = "about:blank", active: isActive = wanted.selected ?? true, index, pinned, openerTabId } = wanted
      checkWindow(wanted.windowId)
      const address = resolveUrl(caller, url)
      const opener = typeof openerTabId === "number" ? tabs.known(openerTabId).row?.id : undefined
      const tab = tabs.ofPage(handlers.createTab(address, isActive))
      if (tab.row && opener !== undefined) profile.tabs.setOpener(tab.row.id, opener)
      if (tab.row && pinned) tabs.pin(tab.row.id, true)
      if (tab.row && typeof index === "number") profile.tabs.move(tab.row.id, index)
      // It has no address yet, which the extension knows anyway.
      return { ...again(caller, tab), pendingUrl: address, active: isActive }
    },
    "tabs.update": (caller, ...args: ReadonlyArray<number | Wanted | null>) => {
      const [first, second] = args
      if (typeof first === "number") return change(caller, tabs.known(first), (second ?? {}) as Wanted)
      return change(caller, active(), (first ?? second ?? {}) as Wanted)
    },
    "tabs.remove": (_, ids: Ids) => {
      for (const tab of [ids].flat().map((id) => tabs.known(id))) tabs.close(tab)
    },
    "tabs.move": move,
    "tabs.reload": (_, ...args: ReadonlyArray<number | { bypassCache?: boolean } | null>) => {
      const options = args.find((argument) => typeof argument === "object" && argument !== null)
      const id = args.find((argument) => typeof argument === "number")
      const { page, row } = id === undefined ? active() : tabs.known(id as number)
      if (page) page.reload((options as { bypassCache?: boolean } | undefined)?.bypassCache)
      else if (row) profile.tabs.load(row.id)
    },
    "tabs.duplicate": (caller, id: number) => {
      const tab = tabs.known(id)
      const copy = tab.row
        ? tabs.ofRow(profile.tabs.duplicate(tab.row.id))
        : tabs.ofPage(handlers.createTab(tabs.urlOf(tab), true))
      return copy && describe(caller, copy)
    },
    "tabs.discard": (caller, id?: number) => {
      const candidates = tabs.listed.filter(({ row, page }) => page && row && row.id !== profile.tabs.active())
      const oldest = candidates.toSorted((a, b) => (a.row?.lastShown ?? 0) - (b.row?.lastShown ?? 0))[0]
      const tab = typeof id === "number" ? inSidebar(id) : oldest
      if (tab?.row === undefined) throw new Error("Cannot find a tab to discard.")
      if (tab.row.id === profile.tabs.active() || tab.page === undefined)
        throw new Error(`Cannot discard tab with id: ${tab.id}.`)
      profile.tabs.sleep(tab.row.id)
      return again(caller, tab)
    },
    "tabs.goBack": (_, id?: number) => {
      const { page, row } = named(id)
      if (page.history.index <= 0) throw new Error("Cannot find a previous page in history.")
      if (row) profile.tabs.holdPlace(row.id)
      page.step(-1)
    },
    "tabs.goForward": (_, id?: number) => {
      const { page, row } = named(id)
      const { index, entries } = page.history
      if (index >= entries.length - 1) throw new Error("Cannot find a next page in history.")
      if (row) profile.tabs.holdPlace(row.id)
      page.step(1)
    },
    "tabs.highlight": (caller, { tabs: places, windowId }: { tabs: Ids; windowId?: number }) => {
      checkWindow(windowId)
      const [index = -1] = [places].flat()
      const tab = tabs.listed[index]
      if (tab === undefined) throw new Error(`No tab at index: ${index}.`)
      select(tab)
      return { id: MAIN_WINDOW, tabs: tabs.listed.map((one) => describe(caller, one)) }
    },
    "tabs.getZoom": (_, id?: number) => named(id).page.zoom,
    "tabs.setZoom": (_, ...args: ReadonlyArray<number>) =>
      args.length > 1 ? named(args[0]).page.setZoom(args[1] || 1) : active().page.setZoom(args[0] || 1),
    "tabs.getZoomSettings": () => ({ mode: "automatic", scope: "per-tab", defaultZoomFactor: 1 }),
    "tabs.setZoomSettings": (_, ...args: ReadonlyArray<number | ZoomSettings>) => {
      const { mode = "automatic", scope = "per-tab" } = (args.at(-1) ?? {}) as ZoomSettings
      if (mode !== "automatic" || scope !== "per-tab") throw new Error("Each tab has its own zoom in this browser.")
    },
    "tabs.detectLanguage": async (caller, id?: number) => {
      const text = await textOf(caller, named(id))
      const { languages } = (await runInBrowser("i18n.detectLanguage", [text])) as Detected
      return languages[0]?.language ?? "und"
    },
    "tabs.captureVisibleTab": async ({ extension }, ...args: ReadonlyArray<unknown>) => {
      const { page } = active()
      const check = () => {
        if (!extension.pictures(page.id, page.url))
          throw new Error("Either the '<all_urls>' or 'activeTab' permission is required.")
      }
      check()
      const { format = "jpeg", quality = 92 } = (args.find((one) => typeof one === "object" && one !== null) ?? {}) as {
        format?: string
        quality?: number
      }
      const picture = await capturePng(page)
      check()
      if (picture === undefined) throw new Error("The tab could not be pictured.")
      if (format === "png") return `data:image/png;base64,${Buffer.from(picture).toString("base64")}`
      const { default: sharp } = await import("sharp")
      const jpeg = await sharp(picture).flatten({ background: "#fff" }).jpeg({ quality }).toBuffer()
      return `data:image/jpeg;base64,${jpeg.toString("base64")}`
    },
  }
}
