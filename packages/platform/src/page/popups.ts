import { randomUUID } from "node:crypto"
import { setTimeout } from "node:timers/promises"
import { unlessGone } from "./answers.ts"
import { ControlledFrame, type FrameSurroundings } from "./controlled-frame.ts"
import { stopFlood } from "./flood.ts"
import type { RequestAnswer } from "./interception.ts"
import type { NativePage } from "./page.ts"
import type { Disposition } from "./page-event.ts"
import type { PopupTarget } from "./page-targets.ts"

/** A window that a page opened, as the host document announces it. */
export interface OpenedWindow {
  readonly id: number
  readonly url: string
  readonly disposition: string
  readonly width: number
  readonly height: number
}

interface WaitingTarget extends PopupTarget {
  readonly name: string
  /** Has to wait until the window is about to load: a connection that is there before is deaf until it has loaded. */
  readonly prepare: () => Promise<ControlledFrame>
  readonly loading: PromiseWithResolvers<void>
  /** What becomes of its first request, which may come before anyone has decided. */
  readonly decided: PromiseWithResolvers<"Allow" | "Deny">
  isAnnounced: boolean
}

const DISPOSITIONS: Record<string, Disposition> = {
  new_window: "NewWindow",
  new_popup: "NewWindow",
  new_foreground_tab: "ForegroundTab",
  new_background_tab: "BackgroundTab",
}

/** An owner that opens a tab instead loads the address as its own, and may load more than a page may. */
const OPENABLE = /^(https?:|blob:|about:blank(?!#blocked))/
/** What a service worker answers never pauses. */
const REQUEST_PATIENCE_MS = 500
const FORM_PATIENCE_MS = 1_000

const DOWNLOAD_BEGINS_MS = 1_000

/** A window whose first address turned out to be a download has nothing to show. */
const closeIfEmpty = async (popup: NativePage): Promise<void> => {
  await setTimeout(DOWNLOAD_BEGINS_MS)
  if (/^(about:blank)?$/.test(popup.url) && !popup.isLoading) popup.close()
}

/**
 * Windows that pages open. Chromium makes their target first, then tells the host document, and may send the first request
 * before the window is taken: it waits here until the opener's owner has decided. A link that is clicked with a key held
 * down is different: its window has no opener and loads nothing by itself.
 */
export class Popups {
  readonly #around: () => Promise<FrameSurroundings>
  readonly #adopt: (opener: NativePage, frame: ControlledFrame) => NativePage
  /** In the order of their opening, which is that of their announcement. */
  readonly #targets = new Map<string, WaitingTarget>()

  constructor(
    around: () => Promise<FrameSurroundings>,
    adopt: (opener: NativePage, frame: ControlledFrame) => NativePage,
  ) {
    this.#around = around
    this.#adopt = adopt
  }

  /** A page's target opened another one. */
  expect(target: PopupTarget, { host }: ControlledFrame): void {
    const name = randomUUID()
    let prepared: Promise<ControlledFrame> | undefined
    const prepare = () => {
      prepared ??= this.#around().then((around) => ControlledFrame.over(name, host, target.targetId, around))
      return prepared
    }
    this.#targets.set(target.targetId, {
      ...target,
      name,
      prepare,
      loading: Promise.withResolvers(),
      decided: Promise.withResolvers(),
      isAnnounced: false,
    })
  }

  /** Holds the first request of a window that nobody has decided on. */
  async decide(targetId: string): Promise<RequestAnswer | undefined> {
    const target = this.#targets.get(targetId)
    if (target === undefined) return undefined
    target.loading.resolve()
    if ((await target.decided.promise) === "Deny") return { _tag: "Deny" }
    await target.prepare()
    return undefined
  }

  async open(opener: NativePage, opened: OpenedWindow): Promise<void> {
    const { frame } = opener
    if (frame === undefined) return
    const target = this.#announce(frame.targetId)
    const isAllowed = await this.#isAllowed(opener, opened, target)
    if (isAllowed && target) await this.#attach(opener, frame, target, opened)
    else frame.tell("discard", { id: opened.id })
    target?.decided.resolve("Deny")
    if (isAllowed && !target) await unlessGone(this.#openLink(opener, frame, opened))
  }

  /** A target is gone, and with it the windows that it was still opening. */
  drop(targetId: string): void {
    this.#targets.get(targetId)?.decided.resolve("Deny")
    this.#targets.delete(targetId)
    for (const { openerId, decided } of this.#targets.values()) if (openerId === targetId) decided.resolve("Deny")
  }

  #announce(openerId: string): WaitingTarget | undefined {
    const target = this.#targets.values().find((waiting) => waiting.openerId === openerId && !waiting.isAnnounced)
    if (target) target.isAnnounced = true
    return target
  }

  async #isAllowed(opener: NativePage, opened: OpenedWindow, target: WaitingTarget | undefined): Promise<boolean> {
    if (!(await opener.openings.isWanted(opened.url))) {
      const culprits = opener.frames.filter(({ id }) => target === undefined || id === target.openerFrameId)
      if (opener.openings.isFlood()) stopFlood(opener, culprits)
      return false
    }
    const url = opener.pages.localFiles.toShown(opened.url)
    if (!OPENABLE.test(url)) return false
    const isBound = target !== undefined && (await this.#isBound(opener, target, url))
    const disposition = isBound ? "NewWindow" : (DISPOSITIONS[opened.disposition] ?? "Other")
    return !opener.isDestroyed && opener.handlers.openWindow?.(url, disposition) !== "Deny"
  }

  /** No tab can stand in for a window that its opener has yet to fill, or for one that carries what a form posts. */
  async #isBound({ frame }: NativePage, target: WaitingTarget, url: string): Promise<boolean> {
    if (url === "about:blank") return target.canAccessOpener
    const opening = frame?.tree.get(target.openerFrameId)
    return opening !== undefined && (await frame?.tree.ask(opening, "takePost", url, FORM_PATIENCE_MS)) === true
  }

  async #attach(opener: NativePage, from: ControlledFrame, target: WaitingTarget, opened: OpenedWindow): Promise<void> {
    try {
      // Only web addresses pause before they load; anything else is there as soon as the window is.
      const isPausing = /^https?:/.test(opened.url)
      if (!isPausing) await target.prepare()
      const attached = from.call("attach", { id: opened.id, frame: target.name })
      target.decided.resolve("Allow")
      await attached
      if (isPausing) await Promise.race([target.loading.promise, setTimeout(REQUEST_PATIENCE_MS)])
      this.#show(opener, await target.prepare(), opened)
    } catch {
      // The window or its opener closed meanwhile.
      from.tell("discard", { id: opened.id })
      from.tell("remove", { frame: target.name })
    }
  }

  async #openLink(opener: NativePage, { host }: ControlledFrame, opened: OpenedWindow): Promise<void> {
    const frame = await ControlledFrame.create(host, opener.partition, await this.#around())
    await this.#show(opener, frame, opened)?.load(opened.url)
  }

  /** The window lives as long as the frame that opened it. */
  #show(opener: NativePage, frame: ControlledFrame, { width, height }: OpenedWindow): NativePage | undefined {
    if (opener.frame?.host !== frame.host) return void frame.tell("remove")
    const popup = this.#adopt(opener, frame)
    frame.tell("card", { opener: opener.frame.name, width, height })
    popup.on("event", (event) => {
      if (event._tag === "Navigated") frame.tell("cardOrigin", { origin: URL.parse(event.url)?.host || event.url })
      if (event._tag === "LoadFailed" && event.mainFrame && event.aborted) void closeIfEmpty(popup)
    })
    void Promise.race([opener.frame.session.closed, frame.session.closed]).then(() => popup.close())
    opener.tell({ _tag: "OpenedWindow", popup })
    return popup
  }
}
