import { AS_VALUE, capturePng, driverWorld, type NativePage, resultOf, runOn, unlessGone } from "@ferrune/platform"
import type { ActionLook } from "../action-state.ts"
import type { LoadedExtension } from "../loaded-extension.ts"
import type { ExtensionTab } from "../tabs.ts"
import { describeFrames, type FrameDetails } from "./frame-details.ts"
import { Part } from "./part.ts"
import type { WholePartition } from "./whole-partition.ts"

/** One of a page's documents. Without a word about it all are meant. */
export interface Receiver {
  readonly frameId?: number | null
  readonly documentId?: string | null
}

const LONGEST_SAMPLE = 10_000

interface Detected {
  readonly languages: ReadonlyArray<{ readonly language: string }>
}

/**
 * A tab in the hands of an extension: what it can be told of it, and what it can do to it. Each function looks the tab up anew,
 * and asks by itself what the extension may do just then.
 */
export class TabHandle {
  readonly id: number
  readonly #partition: WholePartition
  readonly #extension: LoadedExtension

  constructor(partition: WholePartition, extension: LoadedExtension, id: number) {
    this.#partition = partition
    this.#extension = extension
    this.id = id
  }

  get #tab(): ExtensionTab {
    return this.#partition.tabs.known(this.id)
  }

  /** Fails while the tab sleeps. */
  get #page(): NativePage {
    return this.#partition.tabs.get(this.id).page
  }

  /** With address and title only for those that may know them. */
  tell(): object {
    return this.#partition.tabs.describe(this.#tab, this.#extension)
  }

  select(): void {
    const { page, row } = this.#tab
    if (page) this.#partition.handlers.selectTab(page)
    else if (row) this.#partition.profile.tabs.select(row.id)
  }

  /** What the user pinned only goes to sleep. */
  close(): void {
    const { tabs, handlers, profile } = this.#partition
    const tab = this.#tab
    const { page, row } = tab
    if (row && tabs.isUsers(tab)) profile.tabs.rest(row.id)
    else if (page?.isPopup) page.close()
    else if (page) handlers.removeTab(page)
    else if (row) profile.tabs.close(row.id)
  }

  /** Loads another address. */
  lead(url: string): void {
    const { page, row } = this.#tab
    if (row) this.#partition.profile.tabs.load(row.id, url)
    else void page?.load(url)
  }

  /** False when the history ends there. */
  step(delta: -1 | 1): boolean {
    const page = this.#page
    const { index, entries } = page.history
    if (entries[index + delta] === undefined) return false
    const { row } = this.#tab
    if (row) this.#partition.profile.tabs.holdPlace(row.id)
    page.step(delta)
    return true
  }

  reload(ignoringCache?: boolean): void {
    const { page, row } = this.#tab
    if (page) page.reload(ignoringCache)
    else if (row) this.#partition.profile.tabs.load(row.id)
  }

  /** A copy beside it. */
  duplicate(): TabHandle | undefined {
    const { tabs, handlers } = this.#partition
    const tab = this.#tab
    const copy = tab.row ? tabs.duplicate(tab.row.id) : tabs.ofPage(handlers.createTab(tabs.urlOf(tab), true))
    return copy && new TabHandle(this.#partition, this.#extension, copy.id)
  }

  sleep(): void {
    const { tabs, profile } = this.#partition
    const { page, row } = tabs.inSidebar(this.id)
    if (row.id === profile.tabs.active() || page === undefined)
      throw new Error(`Cannot discard tab with id: ${this.id}.`)
    profile.tabs.sleep(row.id)
  }

  /** The place among all tabs, or the last for -1. What the user pinned stays where it is. */
  move(index: number): void {
    const { tabs, profile } = this.#partition
    const tab = tabs.inSidebar(this.id)
    if (!tabs.isUsers(tab)) profile.tabs.move(tab.row.id, index === -1 ? tabs.places.size - 1 : index)
  }

  pin(isPinned: boolean): void {
    const { tabs } = this.#partition
    const tab = this.#tab
    if (!isPinned) tabs.checkPlace(tab)
    if (tab.row) tabs.pin(tab.row.id, isPinned)
  }

  setOpener(opener: TabHandle): void {
    const { row } = this.#tab
    if (row) this.#partition.profile.tabs.setOpener(row.id, this.#partition.tabs.inSidebar(opener.id).row.id)
  }

  setMuted(isMuted: boolean): void {
    this.#tab.page?.setMuted(isMuted)
  }

  get zoom(): number {
    return this.#page.zoom
  }

  setZoom(factor: number): void {
    this.#page.setZoom(factor)
  }

  /** A PNG picture of what the tab shows, with everything that it frames. */
  async picture(): Promise<Uint8Array> {
    const page = this.#page
    const check = () => {
      if (!this.#extension.pictures(page.id, page.url))
        throw new Error("Either the '<all_urls>' or 'activeTab' permission is required.")
    }
    check()
    const picture = await capturePng(page)
    check()
    if (picture === undefined) throw new Error("The tab could not be pictured.")
    return picture
  }

  /** The text itself stays here: for the language no right is needed. */
  async language(): Promise<string> {
    const { frame } = this.#page
    const sample = `return document.body?.innerText.slice(0, ${LONGEST_SAMPLE})`
    const read = async () => frame && resultOf(await runOn(await driverWorld(frame.tree.main), sample, AS_VALUE)).value
    const text = await unlessGone(read())
    const found = await this.#partition.runInBrowser("i18n.detectLanguage", [typeof text === "string" ? text : ""])
    return (found as Detected).languages[0]?.language ?? "und"
  }

  /** What the extension set for its toolbar button there, and not what its rules made of it. */
  get button(): ActionLook {
    return this.#extension.action.set(this.#tab.page?.id)
  }

  /** A tab that sleeps gets a new page, which starts with the general look anyway. */
  setButton(look: ActionLook): void {
    const { page } = this.#tab
    if (page) this.#extension.action.change(page.id, look)
  }

  /** None while the tab sleeps. */
  get frames(): ReadonlyArray<FrameDetails> | undefined {
    const { page } = this.#tab
    return page?.frame && describeFrames(this.#partition, page)
  }

  /** The extension's parts in the page's documents. */
  parts({ frameId, documentId }: Receiver): ReadonlyArray<Part> {
    const { tabs, worlds } = this.#partition
    const page = tabs.find(this.id)?.page
    if (page === undefined) return []
    return worlds
      .of(this.#extension, page)
      .filter(
        ({ frame }) =>
          (frameId ?? worlds.frameIdOf(page, frame)) === worlds.frameIdOf(page, frame) &&
          (documentId ?? frame.document.id) === frame.document.id,
      )
      .map((world) => Part.of(this.#partition, world))
  }

  /** The page that shows a document of the extension's own over the whole tab. */
  get ownPage(): number | undefined {
    const { page } = this.#tab
    return page?.url.startsWith(`${this.#extension.origin}/`) ? page.id : undefined
  }

  whenClosed(): Promise<void> {
    const { promise, resolve } = Promise.withResolvers<void>()
    this.#page.on("event", ({ _tag }) => _tag === "Destroyed" && resolve())
    return promise
  }
}
