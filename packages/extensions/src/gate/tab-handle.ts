import { setTimeout as wait } from "node:timers/promises"
import { capturePng, DRIVER_WORLD, type NativePage, runIsolated, unlessGone } from "@ferrune/platform"
import { leadsOutside } from "@ferrune/platform/shared/outside-address.ts"
import type { ActionLook } from "../extension/action-state.ts"
import { FILE_ADDRESS } from "../extension/file-address.ts"
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import { isOpenToExtension } from "../files/web-files.ts"
import { describeFrame } from "./frame-details.ts"
import { partOf } from "./part.ts"
import { tellMovedTab, tellTab } from "./told-tabs.ts"
import type { WholePartition } from "./whole-partition.ts"

/** One of a page's documents. Without a word about it all are meant. */
export interface Receiver {
  readonly frameId?: number | null
  readonly documentId?: string | null
}

const LONGEST_SAMPLE = 10_000
const [LEAST_ZOOM, MOST_ZOOM] = [0.25, 5]
/** Some pages never start: they object, or another application opens what they were led to. */
const STARTS_WITHIN_MS = 1_000

/** Settles once the page is on its way: whoever waits for it to load would otherwise find the one before complete. */
const whenStarted = (page: NativePage | undefined): Promise<void> | undefined => {
  const started = page?.whenTold(
    (event) => event._tag === "Destroyed" || (event._tag === "StartedNavigation" && event.mainFrame),
  )
  return started && Promise.race([started, wait(STARTS_WITHIN_MS, undefined, { ref: false })])
}

interface Detected {
  readonly languages: ReadonlyArray<{ readonly language: string }>
}

/** Chromium takes every address from our window, so that other extensions' inner pages are kept here. */
export const checkDestination = ({ all }: WholePartition, extension: LoadedExtension, url: string): void => {
  const owner = all().find((other) => other !== extension && other.owns(url))
  if (owner && !isOpenToExtension(owner, url, extension)) throw new Error(`Cannot open "${url}".`)
}

export type TabHandle = ReturnType<typeof handTab>

/**
 * A tab in the hands of an extension: what it can be told of it, and what it can do to it. Each function looks the tab up anew,
 * and asks by itself what the extension may do just then.
 */
export const handTab = (partition: WholePartition, extension: LoadedExtension, id: number) => {
  const { tabs, worlds, handlers, profile } = partition
  const find = () => tabs.known(id)
  /** Fails while the tab sleeps. */
  const awake = () => tabs.get(id).page

  const checkPicture = () => {
    const { id: page, here } = awake()
    if (!extension.mayPicture(page, here))
      throw new Error("Either the '<all_urls>' or 'activeTab' permission is required.")
  }

  return {
    id,
    /** With address and title only for those that may know them. */
    tell: (): object => tellTab(tabs, find(), extension),
    select: () => {
      const { page, row } = find()
      extension.broughtForward = page?.id
      if (page) handlers.selectTab(page)
      else if (row) profile.tabs.select(row.id)
    },
    /** What the user pinned only goes to sleep. */
    close: () => {
      const tab = find()
      const { page, row } = tab
      if (row && tabs.pins.isUsers(tab)) profile.tabs.rest(row.id)
      else if (page?.isPopup) page.close()
      else if (page) handlers.removeTab(page)
      else if (row) profile.tabs.close(row.id)
    },
    /** What only another application opens leaves the page where it is. */
    lead: (url: string): Promise<void> | undefined => {
      checkDestination(partition, extension, url)
      const tab = find()
      const { page } = tab
      const isOutside = leadsOutside(url)
      const started = isOutside ? undefined : whenStarted(page)
      if (!isOutside) tabs.lead(tab, url)
      else page?.pages.openOutside({ page, url: `${extension.origin}/`, isMainFrame: true }, url)
      return started
    },
    /** False when the history ends there. */
    step: async (delta: -1 | 1): Promise<boolean> => {
      const page = awake()
      const { index, entries } = page.history
      if (entries[index + delta] === undefined) return false
      const { row } = find()
      if (row) profile.tabs.holdPlace(row.id)
      const started = whenStarted(page)
      page.step(delta, false)
      await started
      return true
    },
    reload: (ignoringCache?: boolean): Promise<void> | undefined => {
      const { page, row } = find()
      const started = whenStarted(page)
      if (row) profile.tabs.reload(row.id, ignoringCache)
      else page?.reload(ignoringCache)
      return started
    },
    /** Gives the id of the copy. */
    duplicate: (): number | undefined => {
      const tab = find()
      return tab.row
        ? tabs.ofRow(tabs.pins.duplicate(tab.row.id))?.id
        : tabs.idOf(handlers.createTab(tabs.urlOf(tab), true))
    },
    sleep: () => {
      const { page, row } = tabs.inSidebar(id)
      // What the user typed in an extension's page would be gone.
      const isHeld = page?.activity.isTouched && page.here.startsWith("chrome-extension:")
      if (row.id === profile.tabs.active() || page === undefined || isHeld)
        throw new Error(`Cannot discard tab with id: ${id}.`)
      profile.tabs.sleep(row.id)
    },
    /** The place among all tabs, or the last for -1. What the user pinned stays where it is. */
    move: (index: number, window = extension.windows.of(id)) => {
      const { page } = find()
      const inWindow = extension.windows.get(window)?.tabs ?? []
      if (inWindow.some((other) => other !== id && tabs.find(other)?.row === undefined))
        throw new Error("A window that a tab moved to has no place for others in this browser.")
      if (page && tabs.moved.has(page)) {
        if (inWindow.includes(id)) return
        if (!handlers.takeFromWindow(page))
          throw new Error("The page is in use, and would load anew in another window.")
        tabs.emit("returned", page)
      }
      const tab = tabs.inSidebar(id)
      if (tabs.pins.isUsers(tab)) return
      profile.tabs.move(tab.row.id, index === -1 ? tabs.places.size - 1 : index)
      tellMovedTab(extension, id, window, tabs.placeOf(tab).index)
    },
    pin: (isPinned: boolean) => {
      const tab = find()
      if (!isPinned) tabs.pins.check(tab)
      if (tab.row) tabs.pins.set(tab.row.id, isPinned)
    },
    setOpener: (opener: number) => {
      const [{ row }, { row: other }] = [find(), tabs.known(opener)]
      if (row && other) profile.tabs.setOpener(row.id, other.id)
    },
    setMuted: (isMuted: boolean) => find().page?.setMuted(isMuted),
    zoom: (): number => awake().zoom,
    /** No further than Chromium does. */
    setZoom: (factor: number) => awake().setZoom(Math.min(MOST_ZOOM, Math.max(LEAST_ZOOM, factor))),

    /** A PNG picture of what the tab shows, with everything that it frames. */
    picture: async (): Promise<Uint8Array> => {
      checkPicture()
      const picture = await capturePng(awake())
      checkPicture()
      if (picture === undefined) throw new Error("The tab could not be pictured.")
      return picture
    },
    /** No right is needed for that: the text itself stays here. */
    language: async (): Promise<string> => {
      const { frame } = awake()
      const sample = `document.body?.innerText.slice(0, ${LONGEST_SAMPLE})`
      const text = frame && (await unlessGone(runIsolated(frame.tree.main, DRIVER_WORLD, sample)))
      const found = await partition.runInBrowser("i18n.detectLanguage", [typeof text === "string" ? text : ""])
      return (found as Detected).languages[0]?.language ?? "und"
    },

    /** What the extension set for its toolbar button there, and not what its rules made of it. */
    button: (): ActionLook => extension.action.set(find().page?.id),
    /** A tab that sleeps gets a new page, which starts with the general look anyway. */
    setButton: (look: ActionLook) => {
      const { page } = find()
      if (page) extension.action.change(page.id, look)
    },

    /** None while the tab sleeps. */
    frames: () => {
      const { page } = find()
      const shown = page?.frame?.tree.all.filter(({ url }) => !FILE_ADDRESS.test(url))
      return page && shown?.map((frame) => describeFrame(partition, page, frame))
    },
    /** The extension's parts in the page's documents. */
    parts: ({ frameId, documentId }: Receiver) => {
      const { page } = find()
      if (page === undefined) return []
      return worlds
        .of(extension, page)
        .filter(
          ({ frame }) =>
            (frameId ?? worlds.frameIdOf(page, frame)) === worlds.frameIdOf(page, frame) &&
            (documentId ?? frame.document.id) === frame.document.id,
        )
        .map((world) => partOf(partition, world))
    },
    /** The page that shows a document of the extension's own over the whole tab. */
    ownPage: (): number | undefined => {
      const { page } = find()
      return page?.here.startsWith(`${extension.origin}/`) ? page.id : undefined
    },
    whenClosed: (): Promise<void> => awake().whenTold(({ _tag }) => _tag === "Destroyed"),
  }
}
