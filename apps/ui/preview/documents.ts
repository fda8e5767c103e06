/*
 * Holds one browser state in memory and plays the far end of the bridge for the documents of the
 * preview. A command that comes in through `send` is recorded, and a later task hands it to
 * `respond`; the result goes through `change`, which tells the owner and then publishes to the
 * followers. A follower gets a snapshot first and after that the differences from what it was last
 * sent. Differences are found by reference, so state objects must be replaced, never mutated.
 */
import type { BrowserState, BrowserUpdate, ShellCommand } from "@ferrune/protocol"
import type { Vesk } from "../src/bridge/vesk.ts"
import { respond } from "./respond.ts"

type Tell = (payload: unknown) => void
type Following = { readonly tell: Tell; sent: BrowserState | undefined; revision: number }

/**
 * A tab counts as changed when its object is new, even if its fields are equal. A removed tab
 * shows only through `order`: going from tabs a, b to the same b gives empty `tabs` and the order
 * [b].
 */
const changesBetween = (before: BrowserState, after: BrowserState, revision: number): BrowserUpdate => {
  const known = new Map(before.tabs.map((tab) => [tab.id, tab]))
  const fields = Object.entries(after).filter(
    ([name, value]) => name !== "tabs" && before[name as keyof BrowserState] !== value,
  )
  const moved = after.tabs.length !== before.tabs.length || after.tabs.some(({ id }, at) => id !== before.tabs[at]?.id)
  return {
    _tag: "Changes",
    revision,
    fields: Object.fromEntries(fields),
    tabs: after.tabs.filter((tab) => known.get(tab.id) !== tab),
    ...(moved ? { order: after.tabs.map(({ id }) => id) } : {}),
  }
}

/** Stands in for the main process: one state, the documents that follow it, and every command they sent. */
export class Documents {
  readonly sent: Array<ShellCommand> = []
  readonly #following = new Set<Following>()
  readonly #changed: (state: BrowserState) => void
  #state: BrowserState

  constructor(state: BrowserState, changed: (state: BrowserState) => void) {
    this.#state = state
    this.#changed = changed
  }

  get state(): BrowserState {
    return this.#state
  }

  /** Puts fields over the state, as if the main process had changed them. */
  change(over: Partial<BrowserState>): void {
    this.#state = { ...this.#state, ...over }
    this.#changed(this.#state)
    for (const following of this.#following) this.#publish(following)
  }

  connect(): Vesk {
    const own = new Set<Following>()
    return {
      onState: (tell) => {
        const following: Following = { tell, sent: undefined, revision: 0 }
        own.add(following)
        this.#following.add(following)
        return () => {
          own.delete(following)
          this.#following.delete(following)
        }
      },
      observeAction: () => () => {},
      ready: () => {
        for (const following of own) {
          // Forgetting what was sent makes the next publish a snapshot, numbered 1 again.
          following.sent = undefined
          setTimeout(() => this.#publish(following))
        }
      },
      send: (command) => this.#receive(structuredClone(command) as ShellCommand),
      onPilot: () => () => {},
      workspace: () => {},
      onWorkspace: () => () => {},
      agency: () => {},
      onAgency: () => () => {},
      onHistory: (tell) => {
        setTimeout(() => tell(this.#history()))
        return () => {}
      },
      sync: (request) => console.info("sync", request),
    }
  }

  #receive(command: ShellCommand): void {
    this.sent.push(command)
    console.info("command", JSON.stringify(command))
    // The state is read when the timer fires, so two commands sent in a row build on each other.
    setTimeout(() => this.change(respond(this.#state, command)))
  }

  #publish(following: Following): void {
    const { sent } = following
    // If a change comes between `ready` and its timer, the change already delivers the snapshot
    // and the timer stops here.
    if (sent === this.#state) return
    following.revision = sent === undefined ? 1 : following.revision + 1
    following.sent = this.#state
    const update: BrowserUpdate =
      sent === undefined
        ? { _tag: "Snapshot", revision: 1, state: this.#state }
        : changesBetween(sent, this.#state, following.revision)
    following.tell(structuredClone(update))
  }

  #history() {
    return this.#state.tabs.map(({ url, title, favicon }, at) => ({
      url,
      title,
      favicon,
      lastVisit: Date.now() - at * 60_000,
      visits: 1,
    }))
  }
}
