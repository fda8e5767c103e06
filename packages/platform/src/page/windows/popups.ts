import { setTimeout } from "node:timers/promises"
import type { Disposition, Verdict } from "@ferrune/engine"
import type { HostDocument } from "../../host/host-document.ts"
import type { OpenedWindow } from "../../shared/host-events.ts"
import { unlessGone } from "../../unless-gone.ts"
import { ControlledFrame, type FrameSurroundings } from "../frames/controlled-frame.ts"
import type { PageFrame } from "../frames/frame-tree.ts"
import { letRun, type PopupTarget } from "../frames/page-targets.ts"
import type { PausedRequest } from "../navigation/interception.ts"
import { guardNavigations } from "../navigation/navigation-guard.ts"
import { siteNameOf } from "../navigation/site-name.ts"
import { type Asker, standIn } from "../navigation/stand-in.ts"
import type { NativePage } from "../page.ts"
import { stopFlood } from "../running/flood.ts"
import type { Doing } from "../running/last-act.ts"
import { HeldWindow } from "./held-window.ts"
import type { Opening } from "./window-openings.ts"

/** What stands open for the page in which its opener's owner loads its address. */
interface Offer {
  readonly opener: NativePage
  /** Without it the address has to be loaded anew. */
  readonly target: HeldWindow | undefined
  readonly opened: OpenedWindow
  readonly asker: Asker
  readonly doing: Doing | undefined
  isAccepted: boolean
}

const DISPOSITIONS: Record<string, Disposition> = {
  new_window: "NewWindow",
  new_popup: "NewWindow",
  new_foreground_tab: "ForegroundTab",
  new_background_tab: "BackgroundTab",
}

/** An owner that loads the address itself may load more than a page may. */
const OPENABLE = /^(https?:|blob:|about:blank(?!#blocked))/
const FORM_PATIENCE_MS = 1_000

const DOWNLOAD_BEGINS_MS = 1_000

/** A window whose first address turned out to be a download has nothing to show. */
const closeIfEmpty = async (popup: NativePage): Promise<void> => {
  await setTimeout(DOWNLOAD_BEGINS_MS)
  if (/^(about:blank)?$/.test(popup.url) && !popup.isLoading) popup.close()
}

const askerOf = ({ url }: NativePage, { clickedIn, referrerPolicy = "" }: Opening = {}): Asker => ({
  url: clickedIn?.url ?? url,
  referrerPolicy,
})

/** A blank document, and one that a service worker sent, is there before the page that shows it. */
const catchUp = (page: NativePage, frame: ControlledFrame, url: string): void =>
  void unlessGone(page.opened()).then((shown) => {
    const { tree } = frame
    if (shown !== frame || page.url !== "" || (tree.main.url === "" && url !== "about:blank")) return
    tree.retell()
    page.tell({ _tag: "FinishedLoad" })
  })

/**
 * Windows that pages open. Chromium makes their target first, then tells the host document, and the window waits here until
 * the opener's owner has decided. A page that its owner makes for it becomes this very window: so the two pages keep hold of
 * each other, and other sites hear who leads to them.
 *
 * A link that is clicked with a key held down is different: its window has no target and loads nothing by itself.
 */
export class Popups {
  readonly #around: () => Promise<FrameSurroundings>
  readonly #adopt: (opener: NativePage, frame: ControlledFrame) => NativePage
  /** In the order of their opening, which is that of their announcement. */
  readonly #targets = new Map<string, HeldWindow>()
  readonly #home: () => HostDocument | undefined
  /** Stands while the owner is asked. */
  #offer: Offer | undefined
  readonly #accepted = new WeakMap<NativePage, Offer>()
  readonly #askers = new WeakMap<NativePage, Asker>()
  readonly #openers = new WeakMap<NativePage, NativePage>()

  constructor(
    around: () => Promise<FrameSurroundings>,
    adopt: (opener: NativePage, frame: ControlledFrame) => NativePage,
    home: () => HostDocument | undefined,
  ) {
    this.#around = around
    this.#adopt = adopt
    this.#home = home
  }

  /** A page's target opened another one. */
  expect(target: PopupTarget, frames: () => ReadonlyArray<PageFrame>): void {
    // The window is gone and its opener's process still stands still. Any frame in there can end that.
    const freeOpener = () => {
      const opener = frames().find(({ id }) => id === target.openerFrameId)
      for (const { session } of opener ? [opener] : frames()) void unlessGone(letRun(session))
    }
    this.#targets.set(target.targetId, new HeldWindow(target, this.#around(), freeOpener))
  }

  async open(opener: NativePage, opened: OpenedWindow): Promise<void> {
    const { frame } = opener
    if (frame === undefined) return
    const { doing } = opener.lastAct
    const target = this.#announce(frame.targetId)
    if (target) target.doing = doing
    const opening = await opener.openings.takeWanted(opened.url)
    if (opening === undefined) {
      const culprits = opener.frames.filter(({ id }) => target === undefined || id === target.info.openerFrameId)
      if (opener.openings.isFlood()) stopFlood(opener, culprits)
    }
    const mayOpen = opening && (await opener.pages.askAhead(doing, opened.url, opener.url))
    if (target && doing) guardNavigations(target.info.session, true)
    const verdict = mayOpen ? await this.#judge(opener, opened, opening, doing, target) : "Deny"
    if (verdict === "HandedOver") return
    if (verdict === "Allow" && target) return this.#take(opener, frame, target, { ...opened, ...opening?.corner })
    if (target) return target.discard(frame, opened.id)
    frame.host.tell("pages.discard", { id: opened.id })
    if (verdict === "Allow") await unlessGone(this.#showLink(opener, frame, opened, askerOf(opener, opening), doing))
  }

  /** Lets the user open a window that the page wanted without them: one until they do something in the page again. */
  async offer(opener: NativePage, frame: PageFrame, url: string): Promise<string> {
    const site = siteNameOf(frame.url.startsWith("http") ? frame.url : opener.url)
    if (!/^https?:/.test(url) || !opener.isInSight || !opener.openings.takeOffer()) return ""
    const question = { site, text: "wants to open a window.", label: "Open" }
    const isAgreed = opener.frame && (await unlessGone(opener.frame.host.call("hints.offer", question, { timeout: 0 })))
    const opened = { id: 0, url, disposition: "new_foreground_tab", width: 0, height: 0 }
    if (isAgreed && !opener.isDestroyed) await this.#judgeForUser(opener, opened, frame)
    return ""
  }

  /** Opens a link of the page for its user in a new tab, which stays behind it unless told otherwise. */
  async openLink(
    opener: NativePage,
    frame: PageFrame | undefined,
    url: string,
    disposition = "new_background_tab",
  ): Promise<void> {
    await this.#judgeForUser(opener, { id: 0, url, disposition, width: 0, height: 0 }, frame)
  }

  /** The page that opened this one, and can still reach it. */
  openerOf(page: NativePage): NativePage | undefined {
    return this.#openers.get(page)
  }

  /** Whether a new page that is to load this address becomes the window on offer instead. */
  handOver(page: NativePage, url: string): boolean {
    const offer = this.#offer
    if (offer === undefined || offer.isAccepted || page.frame || page.url !== "") return false
    if (url !== offer.opened.url || page.partition !== offer.opener.partition) return false
    offer.isAccepted = true
    page.lastAct.doing = offer.doing
    if (offer.target?.info.canAccessOpener) this.#openers.set(page, offer.opener)
    if (offer.target) this.#accepted.set(page, offer)
    else this.#lead(page, offer)
    return offer.target !== undefined
  }

  /** Who leads the page to its first address. */
  leaderOf(page: NativePage): Asker | undefined {
    return this.#askers.get(page)
  }

  /** Makes a new frame the asker's, if another page leads the page to its first address. */
  async standIn(page: NativePage, frame: ControlledFrame): Promise<ControlledFrame> {
    const asker = this.#askers.get(page)
    this.#askers.delete(page)
    if (asker) await standIn(frame, asker, page.pages.interception, await this.#around())
    return frame
  }

  /** The frame of the window that was handed over to the page, once. */
  async frameFor(page: NativePage, host: HostDocument): Promise<ControlledFrame | undefined> {
    const offer = this.#accepted.get(page)
    if (offer === undefined) return undefined
    this.#accepted.delete(page)
    const { opener, target, opened } = offer
    const frame =
      opener.frame?.host === host ? await target?.take(opener.frame, opened.id, { view: page.view.id }) : undefined
    if (frame) catchUp(page, frame, opened.url)
    else {
      if (opener.frame) void target?.discard(opener.frame, opened.id)
      this.#lead(page, offer)
      void page.navigation.load(opened.url)
    }
    return frame
  }

  /** Whose window asks for its first document. */
  takeFirstRequest({ frameId, isRedirect }: PausedRequest): string | undefined {
    const window = this.#targets.get(frameId)
    if (window === undefined || (window.hasAsked && !isRedirect)) return undefined
    window.hasAsked = true
    return window.info.openerId
  }

  /** Whose doing it is what a window asks for that no page shows yet. */
  doingOf(targetId: string): Doing | undefined {
    return this.#targets.get(targetId)?.doing
  }

  drop(targetId: string): void {
    this.#targets.delete(targetId)
  }

  #announce(openerId: string): HeldWindow | undefined {
    const target = this.#targets.values().find(({ info, isAnnounced }) => info.openerId === openerId && !isAnnounced)
    if (target) target.isAnnounced = true
    return target
  }

  #lead(page: NativePage, { asker }: Offer): void {
    this.#askers.set(page, asker)
    page.navigation.isLed = true
  }

  async #judgeForUser(opener: NativePage, opened: OpenedWindow, frame: PageFrame | undefined): Promise<void> {
    opener.lastAct.byUser()
    await this.#judge(opener, opened, { clickedIn: frame }, undefined)
  }

  async #judge(
    opener: NativePage,
    opened: OpenedWindow,
    opening: Opening,
    doing: Doing | undefined,
    target?: HeldWindow,
  ): Promise<Verdict | "HandedOver"> {
    const url = opener.pages.toShown(opened.url)
    if (!OPENABLE.test(url)) return "Deny"
    // A window can't leave its opener's document, and new pages begin in the home one.
    const isAtHome = opener.frame?.host === this.#home()
    const isStuck = target !== undefined && !isAtHome && (await this.#isBound(opener, target.info, url))
    if (opener.isDestroyed) return "Deny"
    const disposition = isStuck ? "NewWindow" : (DISPOSITIONS[opened.disposition] ?? "Other")
    const asker = askerOf(opener, opening)
    const offer = { opener, target: isAtHome ? target : undefined, opened, asker, doing, isAccepted: false }
    this.#offer = offer
    try {
      const verdict = opener.handlers.openWindow?.(url, disposition) ?? "Allow"
      return offer.target && offer.isAccepted ? "HandedOver" : verdict
    } finally {
      this.#offer = undefined
    }
  }

  /** No page that only loads the address can stand in for a window that its opener can reach, or that a form posts to. */
  async #isBound({ frame }: NativePage, target: PopupTarget, url: string): Promise<boolean> {
    if (target.canAccessOpener) return true
    const opening = frame?.tree.get(target.openerFrameId)
    return opening !== undefined && (await frame?.tree.ask(opening, "takePost", url, FORM_PATIENCE_MS)) === true
  }

  async #take(opener: NativePage, from: ControlledFrame, target: HeldWindow, opened: OpenedWindow): Promise<void> {
    const frame = await target.take(from, opened.id, { width: opened.width, height: opened.height })
    const popup = frame && this.#show(opener, frame, opened, target.doing)
    if (popup) catchUp(popup, frame, opened.url)
  }

  async #showLink(
    opener: NativePage,
    { host }: ControlledFrame,
    opened: OpenedWindow,
    asker: Asker,
    doing: Doing | undefined,
  ): Promise<void> {
    const around = await this.#around()
    const frame = await ControlledFrame.create(host, opener.partition, around, asker.url)
    await standIn(frame, asker, opener.pages.interception, around)
    const popup = this.#show(opener, frame, opened, doing)
    if (popup) popup.navigation.isLed = true
    await popup?.navigation.load(opened.url)
  }

  /** The window lives as long as the frame that opened it. */
  #show(
    opener: NativePage,
    frame: ControlledFrame,
    { width, height, x, y }: OpenedWindow,
    doing: Doing | undefined,
  ): NativePage | undefined {
    if (opener.frame?.host !== frame.host) return void frame.tell("remove")
    const popup = this.#adopt(opener, frame)
    popup.lastAct.doing = doing
    opener.popups.add(popup)
    popup.view.on("destroyed", () => opener.popups.delete(popup))
    frame.tell("card", { opener: opener.frame.name, width, height, x, y })
    popup.on("event", (event) => {
      if (event._tag === "Navigated") {
        const owner = popup.pages.nameOwner(event.url)
        const origin = owner === undefined ? siteNameOf(event.url) : `Extension: ${owner}`
        frame.tell("cardOrigin", { origin, isSite: owner === undefined })
      }
      if (event._tag === "LoadFailed" && event.mainFrame && event.aborted) void closeIfEmpty(popup)
    })
    void Promise.race([opener.frame.session.closed, frame.session.closed]).then(() => popup.close())
    opener.tell({ _tag: "OpenedWindow", popup })
    return popup
  }
}
