import type { Ticket } from "../records/ticket.ts"
import type { RegisterAnswer } from "../register/register-client.ts"

interface Save {
  ticket: Ticket
  started: boolean
  done: Promise<RegisterAnswer>
}

type Send = (ticket: Ticket) => Promise<RegisterAnswer>

/** A ticket's saves go one after the other; what changes while one is on its way shares the next. */
export class SaveOrder {
  readonly #last = new Map<string, Save>()

  save(ticket: Ticket, send: Send): Promise<RegisterAnswer> {
    const before = this.#last.get(ticket.id)
    if (before !== undefined && !before.started) {
      before.ticket = ticket
      return before.done
    }
    const save: Save = { ticket, started: false, done: Promise.resolve({ status: 0, j: {} }) }
    save.done = this.quiet(ticket.id).then(() => {
      save.started = true
      return send(save.ticket)
    })
    this.#last.set(ticket.id, save)
    return save.done
  }

  /** Ends once nothing of the ticket is on its way any more. */
  async quiet(ticketId: string): Promise<void> {
    await this.#last.get(ticketId)?.done
  }
}
