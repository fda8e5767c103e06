import type { Ticket } from "../records/ticket.ts"
import type { RegisterAnswer } from "../register/register-client.ts"

interface Save {
  ticket: Ticket
  started: boolean
  ended: boolean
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
    const save: Save = { ticket, started: false, ended: false, done: Promise.resolve({ status: 0, j: {} }) }
    save.done = this.#run(save, ticket.id, send)
    this.#last.set(ticket.id, save)
    return save.done
  }

  async #run(save: Save, ticketId: string, send: Send): Promise<RegisterAnswer> {
    await this.quiet(ticketId)
    save.started = true
    const answer = await send(save.ticket)
    save.ended = true
    if (answer.status < 400 && this.#last.get(ticketId) === save) this.#last.delete(ticketId)
    return answer
  }

  isUnderWay(ticketId: string): boolean {
    return this.#last.get(ticketId)?.ended === false
  }

  /** Ends once nothing of the ticket is on its way any more. */
  async quiet(ticketId: string): Promise<void> {
    await this.#last.get(ticketId)?.done
  }
}
