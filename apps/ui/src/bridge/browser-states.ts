import { applyBrowserUpdate, type BrowserState, BrowserUpdate } from "@ferrune/protocol"
import { Option, Schema } from "effect"
import type { Vesk } from "./vesk.ts"

type Follower = (state: BrowserState) => void
type Accepted = { readonly revision: number; readonly state: BrowserState }

const decode = Schema.decodeUnknownOption(BrowserUpdate)

/** The state stream of one document: one listener and one decoding, however many components follow it. */
export class BrowserStates {
  readonly #vesk: Pick<Vesk, "onState" | "ready">
  readonly #followers = new Set<{ readonly tell: Follower }>()
  #last: Accepted | undefined
  #stopListening: (() => void) | undefined
  #asked = false

  constructor(vesk: Pick<Vesk, "onState" | "ready">) {
    this.#vesk = vesk
  }

  /** Tells the latest state at once, then every new one; answers what ends it. */
  follow(tell: Follower): () => void {
    const follower = { tell }
    this.#followers.add(follower)
    if (this.#last !== undefined) tell(this.#last.state)
    if (this.#stopListening === undefined) this.#listen()
    return () => {
      if (this.#followers.delete(follower) && this.#followers.size === 0) this.#rest()
    }
  }

  #listen(): void {
    this.#stopListening = this.#vesk.onState((payload) => this.#receive(payload))
    this.#vesk.ready()
  }

  #rest(): void {
    this.#stopListening?.()
    this.#stopListening = undefined
    this.#last = undefined
    this.#asked = false
  }

  #receive(payload: unknown): void {
    const update = Option.getOrUndefined(decode(payload))
    const accepted = update === undefined ? undefined : applyBrowserUpdate(this.#last, update)
    this.#last = accepted
    if (accepted === undefined) {
      this.#askAnew()
      return
    }
    this.#asked = false
    for (const { tell } of [...this.#followers]) tell(accepted.state)
  }

  // Updates that were already on their way are refused as well; one question answers them all.
  #askAnew(): void {
    if (this.#asked) return
    this.#asked = true
    this.#vesk.ready()
  }
}
