interface Asked {
  readonly at: number
  readonly about: string | undefined
}

/**
 * Replies overtake each other: one that was asked for before a ticket's last change arrived may still tell of the ticket
 * as it was, or of one that is closed as open.
 */
export class ReplyOrder {
  #now = 0
  readonly #changes = new Map<string, number>()
  readonly #asked = new WeakMap<object, Asked>()

  ask(about?: string): Asked {
    this.#now += 1
    return { at: this.#now, about }
  }

  answered(reply: object, asked: Asked): void {
    this.#asked.set(reply, asked)
  }

  changed(ticketId: string | undefined): void {
    this.#now += 1
    if (ticketId !== undefined) this.#changes.set(ticketId, this.#now)
  }

  /** The tickets that a reply tells of as they were before their last change. */
  outdatedIn(reply: object): ReadonlyArray<string> {
    const asked = this.#asked.get(reply)
    if (asked === undefined) return []
    return [...this.#changes].flatMap(([ticketId, at]) => (at < asked.at || ticketId === asked.about ? [] : [ticketId]))
  }
}
