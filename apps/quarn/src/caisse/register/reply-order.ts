import { type OpenTickets, withoutTicket, withTicket } from "../rules/open-tickets.ts"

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
  /** What is on its way, by the ticket that it is about. */
  readonly #underway = new Set<Asked>()

  ask(about?: string): Asked {
    this.#now += 1
    const asked = { at: this.#now, about }
    this.#underway.add(asked)
    return asked
  }

  answered(reply: object, asked: Asked): void {
    this.#asked.set(reply, asked)
  }

  /** With an answer or without. */
  ended(asked: Asked): void {
    this.#underway.delete(asked)
  }

  changed(ticketId: string | undefined): void {
    this.#now += 1
    if (ticketId !== undefined) this.#changes.set(ticketId, this.#now)
  }

  /** The ticket whose change a reply answers. */
  subjectOf(reply: object): string | undefined {
    return this.#asked.get(reply)?.about
  }

  /** Whether a reply can't know of the last change that was made to a ticket here. */
  isLate(reply: object, ticketId: string): boolean {
    const asked = this.#asked.get(reply)
    const isChanging = [...this.#underway].some(({ about }) => about === ticketId)
    return isChanging || (asked !== undefined && (this.#changes.get(ticketId) ?? 0) > asked.at)
  }

  /** The open tickets that a reply tells of, except where it can't know what happened here. */
  correct(reply: object, told: OpenTickets, known: OpenTickets): OpenTickets {
    const asked = this.#asked.get(reply)
    if (asked === undefined) return told
    return [...this.#changes].reduce((open, [ticketId, at]) => {
      if (at < asked.at || ticketId === asked.about) return open
      const ticket = known.tickets[ticketId]
      return ticket === undefined ? withoutTicket(open, ticketId) : withTicket(open, ticket)
    }, told)
  }
}
