import type { FrameTree, PageFrame } from "../page/frames/frame-tree.ts"
import { onThisMachine } from "../this-machine.ts"
import type { HeldKey } from "./scripts/keys.ts"

interface Offer {
  readonly key: HeldKey
  readonly at: number
  /** Where our script heard the key. */
  frame: PageFrame | undefined
  /** Gone once it is known whose key it is. */
  unanswered: (() => void) | undefined
}

/** A page that hangs or runs no script hears nothing. */
const HEARD_WITHIN_MS = 500
/** Nobody would still know an older key for the cause of what happens. */
const STALE_AFTER_MS = 2_000
const SAME_PRESS_MS = 4
const KEPT = 64

/** The keys that a page may use before the application does. Each is decided once, also when the page never answers. */
export class KeyOffers {
  #offers: ReadonlyArray<Offer> = []

  watch(tree: FrameTree): void {
    tree.on("navigated", ({ frame }) => {
      const isLost = (offer: Offer) =>
        (frame === tree.main || frame === offer.frame) && performance.now() - offer.at < STALE_AFTER_MS
      for (const offer of this.#offers.filter(isLost)) this.#giveUp(offer)
    })
  }

  /** False for a key that is decided already. Without a frame, no document has heard it yet. */
  open(key: HeldKey, frame: PageFrame | undefined, unanswered: () => void): boolean {
    const offer = this.#find(key) ?? this.#add({ key, at: performance.now(), frame, unanswered })
    offer.frame = frame
    if (frame === undefined)
      setTimeout(() => offer.frame ?? this.#giveUp(offer), onThisMachine(HEARD_WITHIN_MS)).unref()
    return offer.unanswered !== undefined
  }

  /** False for a key that is decided already. */
  close(key: HeldKey): boolean {
    const offer = this.#find(key)
    if (offer === undefined) return true
    const isOpen = offer.unanswered !== undefined
    offer.unanswered = undefined
    return isOpen
  }

  #add(offer: Offer): Offer {
    this.#offers = [...this.#offers.slice(1 - KEPT), offer]
    return offer
  }

  #giveUp(offer: Offer): void {
    const { unanswered } = offer
    offer.unanswered = undefined
    unanswered?.()
  }

  #find({ code, time }: HeldKey): Offer | undefined {
    return this.#offers.findLast(({ key }) => key.code === code && Math.abs(key.time - time) < SAME_PRESS_MS)
  }
}
