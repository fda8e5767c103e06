import type { Ticket } from "../records/ticket.ts"
import { copyTicket } from "../ticket/current-ticket.ts"
import { followSave, othersPart, takeOthersChanges } from "../ticket/others-changes.ts"
import { type SentTicket, sentTicket } from "../ticket/save-ticket.ts"
import type { Till } from "../till.ts"
import { type OfflineQueue, type OfflineQueueEntry, subjectOf } from "./offline-queue.ts"
import {
  type Payload,
  type RegisterAnswer,
  RegisterFailure,
  type RegisterOperation,
  type RegisterReply,
} from "./register-client.ts"
import { isTaken, type Replay } from "./replay.ts"
import type { ReplyOrder } from "./reply-order.ts"
import { makeSoldTickets } from "./sold-tickets.ts"

export const QUEUED: RegisterAnswer = { status: 0, j: { queued: true }, offline: true }

interface Options {
  readonly till: () => Till
  readonly queue: OfflineQueue
  readonly order: ReplyOrder
  readonly replay: () => Replay
  readonly request: (operation: RegisterOperation, payload: Payload) => Promise<RegisterAnswer>
  /** The same, which counts what was done before, without an answer, as done. */
  readonly unlessDone: (operation: RegisterOperation, payload: Payload, waited: boolean) => Promise<RegisterAnswer>
  readonly fetchState: () => Promise<RegisterReply | null>
  readonly answerOfState: (about?: string) => Promise<RegisterReply | null>
}

/** Sends what the queue keeps as it has to be said by then, and sees to what the register answers. */
export const makeDelivery = (options: Options) => {
  const { till, queue, order, replay, request, unlessDone, fetchState, answerOfState } = options
  const soldTickets = makeSoldTickets({ till, request })

  /** What a save has to say now that others may have changed its ticket. `null`: it was closed, which is dealt with. */
  const upToDate = async (entry: OfflineQueueEntry, waited: boolean): Promise<Payload | null> => {
    const { payload } = entry
    const ticketId = subjectOf(payload) ?? ""
    const { had, service } = queue.originOf(entry)
    const { unconfirmedTickets } = till().state
    const mayBeSold = waited || unconfirmedTickets.has(ticketId)
    if (!mayBeSold && had.length === 0) return payload
    await unconfirmedTickets.get(ticketId)
    const shop = await fetchState()
    if (shop === null && mayBeSold) throw new RegisterFailure("network")
    if (shop !== null && soldTickets.isClosed(shop, ticketId, had, service)) return null
    const there = shop?.tickets?.[ticketId]
    if (there === undefined || had.length === 0) return payload
    const ticket = structuredClone(payload.ticket as SentTicket)
    takeOthersChanges(sentTicket(till(), copyTicket(there)), ticket, had)
    return { ...payload, ticket }
  }

  const saveLatest = async (entry: OfflineQueueEntry, waited: boolean): Promise<RegisterAnswer | null> => {
    const payload = await upToDate(entry, waited)
    if (payload === null) return null
    const { had } = queue.originOf(entry)
    const sent = entry.payload.ticket as SentTicket
    // It may arrive without an answer, or not at all.
    queue.setHad(entry, [...(had.length > 0 ? had : [{ ...sent, lines: [] }]), sent])
    const answer = await request("saveTicket", payload)
    if (answer.status >= 400 && answer.status < 500) queue.setHad(entry, had)
    return answer
  }

  /**
   * Whoever drops a ticket never means to delete what another till, or another tab that has yet to send it, served since they
   * looked. Answers how the shop is when there is any of that, else `null`.
   */
  const servedByOthers = async (
    { payload }: OfflineQueueEntry,
    had: ReadonlyArray<SentTicket>,
    waited: boolean,
  ): Promise<RegisterReply | null> => {
    const ticketId = subjectOf(payload) ?? ""
    const seen = had.slice(0, 1)
    const waits = queue.saveOf(ticketId)?.payload.ticket as SentTicket | undefined
    if (waits && othersPart(waits, seen).lines.length > 0) return { ok: true }
    const shop = await answerOfState(ticketId)
    const there = shop?.tickets?.[ticketId]
    if (there === undefined) return null
    const before = sentTicket(till(), copyTicket(there))
    // Guests who sit elsewhere now are another till's, with all they had.
    if (had.every(({ tableId }) => tableId !== before.tableId)) return shop
    const ticket = othersPart(before, had)
    if (ticket.lines.length === 0) return null
    // What was taken off here is gone all the same. Who is still there to look again decides about the rest.
    const isGone = waited || seen[0]?.lines.length === 0
    if (isGone && JSON.stringify(ticket) !== JSON.stringify(before)) await request("saveTicket", { ticket })
    return shop
  }

  /** Clearing the reservation of guests who were seated meanwhile would free their table. */
  const seatedMeanwhile = async ({ payload }: OfflineQueueEntry): Promise<RegisterReply | null> => {
    const shop = await answerOfState()
    return shop?.tables?.[String(payload.tableId)]?.ticketId ? shop : null
  }

  /** Sends what is kept, which stays until the register has taken it. `null`: there is nothing to send any more. */
  const deliver = async (entry: OfflineQueueEntry, waited = false): Promise<RegisterAnswer | null> => {
    const { id, op, payload } = entry
    const dropped = queue.droppedOf(entry)
    const inUse = dropped
      ? await servedByOthers(entry, dropped, waited)
      : op === "clearReserve" && (await seatedMeanwhile(entry))
    if (inUse) {
      queue.remove(id)
      return { status: dropped && !waited ? 409 : 200, j: inUse }
    }
    const answer = await (op === "saveTicket" ? saveLatest(entry, waited) : unlessDone(op, payload, waited))
    if (answer === null) return null
    if (!isTaken(answer)) return answer
    if (await soldTickets.wasOpenedAgain(entry, answer.j, queue.originOf(entry).had)) return null
    queue.taken(entry)
    // There is no doubt any more about what the register has of it from here.
    const newer = op === "saveTicket" && queue.saveOf(subjectOf(payload))
    if (newer) queue.setHad(newer, [payload.ticket as SentTicket])
    if (op === "voidTicket") queue.drop(subjectOf(payload))
    order.changed(subjectOf(payload))
    const there = op === "saveTicket" ? answer.j.tickets?.[subjectOf(payload) ?? ""] : undefined
    if (there !== undefined) followSave(till(), copyTicket(there), payload.ticket as Ticket)
    return answer
  }

  const takeRefusal = (entry: OfflineQueueEntry, answer: RegisterAnswer): RegisterAnswer => {
    // The register has yet to hear that the table is free.
    if (answer.j.error === "table_busy" && queue.freesTables(entry)) {
      void replay().run()
      return QUEUED
    }
    // What was ordered stays. Anything else was only asked for, and the answer is no.
    if (entry.op !== "saveTicket") queue.remove(entry.id)
    else if (answer.status < 500) replay().told(entry)
    else replay().schedule()
    return answer
  }

  return { deliver, takeRefusal }
}
