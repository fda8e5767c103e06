import { randomUUID } from "node:crypto"
import { setTimeout } from "node:timers/promises"
import { unlessGone } from "./answers.ts"
import { ControlledFrame, type FrameSurroundings } from "./controlled-frame.ts"
import type { RequestAnswer } from "./interception.ts"
import { leadsOutside } from "./outside-address.ts"
import type { NativePage } from "./page.ts"
import type { Disposition } from "./page-event.ts"

/** A window that a page opened, as the host document announces it. */
export interface OpenedWindow {
  readonly id: number
  readonly url: string
  readonly disposition: string
  readonly width: number
  readonly height: number
}

interface WaitingTarget {
  readonly name: string
  /** Has to wait until the window is about to load: a connection that is there before is deaf until it has loaded. */
  readonly prepare: () => Promise<ControlledFrame>
  readonly loading: PromiseWithResolvers<void>
  /** What becomes of its first request, which may come before anyone has decided. */
  readonly decided: PromiseWithResolvers<"Allow" | "Deny">
}

const DISPOSITIONS: Record<string, Disposition> = {
  new_window: "NewWindow",
  new_popup: "NewWindow",
  new_foreground_tab: "ForegroundTab",
  new_background_tab: "BackgroundTab",
}

const TARGET_PATIENCE_MS = 1_000
const PAUSE_MS = 10

/**
 * Windows that pages open. Chromium makes their target first, then tells the host document, and may send the first request
 * before the window is taken: it waits here until the opener's owner has decided.
 */
export class Popups {
  readonly #around: () => Promise<FrameSurroundings>
  readonly #adopt: (opener: NativePage, frame: ControlledFrame) => NativePage
  readonly #targets = new Map<string, WaitingTarget>()
  /** Targets that the host document has yet to announce, by their opener's target, in the order of their opening. */
  readonly #unannounced = new Map<string, ReadonlyArray<string>>()

  constructor(
    around: () => Promise<FrameSurroundings>,
    adopt: (opener: NativePage, frame: ControlledFrame) => NativePage,
  ) {
    this.#around = around
    this.#adopt = adopt
  }

  /** A page's target opened another one. */
  expect(targetId: string, opener: NativePage): void {
    if (opener.frame === undefined) return
    const { host, targetId: openerId } = opener.frame
    const name = randomUUID()
    let prepared: Promise<ControlledFrame> | undefined
    const prepare = () => {
      prepared ??= this.#around().then((around) => ControlledFrame.over(name, host, targetId, around))
      return prepared
    }
    this.#targets.set(targetId, {
      name,
      prepare,
      loading: Promise.withResolvers(),
      decided: Promise.withResolvers(),
    })
    this.#unannounced.set(openerId, [...(this.#unannounced.get(openerId) ?? []), targetId])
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
    if (opener.frame === undefined) return
    const { host, targetId: openerId } = opener.frame
    const targetId = await this.#next(openerId)
    const target = this.#targets.get(targetId ?? "")
    const isAllowed = target !== undefined && (await this.#isAllowed(opener, opened))
    if (isAllowed) await unlessGone(this.#attach(opener, target, opened))
    else if (!host.isClosed) host.tell("pages.discard", { id: opened.id })
    target?.decided.resolve("Deny")
  }

  /** A target is gone, and with it the windows that it was still opening. */
  drop(targetId: string): void {
    this.#targets.get(targetId)?.decided.resolve("Deny")
    this.#targets.delete(targetId)
    for (const opened of this.#unannounced.get(targetId) ?? []) this.drop(opened)
    this.#unannounced.delete(targetId)
  }

  async #isAllowed(opener: NativePage, { url, disposition }: OpenedWindow): Promise<boolean> {
    if (!(await opener.openings.isWanted(url)) || leadsOutside(url)) return false
    return opener.handlers.openWindow?.(url, DISPOSITIONS[disposition] ?? "Other") !== "Deny"
  }

  async #attach(opener: NativePage, target: WaitingTarget, { id, url, width, height }: OpenedWindow): Promise<void> {
    // Only web addresses pause before they load; anything else is there as soon as the window is.
    const isPausing = /^https?:/.test(url)
    if (!isPausing) await target.prepare()
    opener.frame?.host.tell("pages.attach", { id, frame: target.name })
    target.decided.resolve("Allow")
    if (isPausing) await target.loading.promise
    const frame = await target.prepare()
    const popup = this.#adopt(opener, frame)
    frame.tell("card", { opener: opener.frame?.name, width, height })
    popup.on("event", (event) => {
      if (event._tag === "Navigated") frame.tell("cardOrigin", { origin: URL.parse(event.url)?.host || event.url })
    })
    opener.tell({ _tag: "OpenedWindow", popup })
  }

  async #next(openerId: string): Promise<string | undefined> {
    for (let waited = 0; waited < TARGET_PATIENCE_MS; waited += PAUSE_MS) {
      const [first, ...rest] = this.#unannounced.get(openerId) ?? []
      if (first !== undefined) {
        this.#unannounced.set(openerId, rest)
        return first
      }
      await setTimeout(PAUSE_MS)
    }
    return undefined
  }
}
