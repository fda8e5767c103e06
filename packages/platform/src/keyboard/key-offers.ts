import type { DevToolsSession } from "../devtools.ts"
import type { FrameTree, PageFrame } from "../page/frames/frame-tree.ts"
import type { HeldKey } from "../shared/keyboard/pressed-key.ts"
import { onThisMachine } from "../this-machine.ts"
import { giveKey, numbered } from "./given-keys.ts"

interface Offer {
  readonly at: number
  /** Where our script heard the key. */
  frame?: PageFrame
  /** Runs when it is known that the page has no use for the key, or never will be. */
  readonly decline: () => unknown
  readonly accept: () => unknown
}

/** A page that hangs or runs no script hears nothing. */
const HEARD_WITHIN_MS = 500
/** The user wouldn't take an older key for the cause of what happens. */
const STALE_AFTER_MS = 2_000

/** The keys that a page may use before the application does. Each is decided once, also when the page never answers. */
export class KeyOffers {
  readonly #offers = new Map<number, Offer>()
  #count = 0

  watch(tree: FrameTree): void {
    tree.on("navigated", ({ frame }) => {
      for (const [number, offer] of this.#offers)
        if (frame === tree.main || frame === offer.frame)
          if (performance.now() - offer.at < STALE_AFTER_MS) this.answer(number, false)
          else this.#offers.delete(number)
    })
  }

  make(session: DevToolsSession, key: HeldKey, decisions: Pick<Offer, "accept" | "decline">): void {
    const number = numbered(this.#count++)
    this.#offers.set(number, { at: performance.now(), ...decisions })
    void giveKey(session, key, number)
    setTimeout(
      () => this.#offers.get(number)?.frame ?? this.answer(number, false),
      onThisMachine(HEARD_WITHIN_MS),
    ).unref()
  }

  heard(number: number, frame: PageFrame): void {
    const offer = this.#offers.get(number)
    if (offer) offer.frame = frame
  }

  answer(number: number, isUsed: boolean): void {
    const offer = this.#offers.get(number)
    this.#offers.delete(number)
    if (isUsed) offer?.accept()
    else offer?.decline()
  }
}
