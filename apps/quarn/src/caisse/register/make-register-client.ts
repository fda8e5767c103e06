import { tellLateSales } from "../payment/complete-sale.ts"
import { recordLateCheques } from "../payment/record-deferred-cheques.ts"
import type { Ticket } from "../records/ticket.ts"
import { type OpenTickets, withoutTicket, withTicket } from "../rules/open-tickets.ts"
import { copyTicket, followRegister } from "../ticket/current-ticket.ts"
import { followSave, othersPart, takeOthersChanges } from "../ticket/others-changes.ts"
import { isBeingSaved, type SentTicket, sentTicket } from "../ticket/save-ticket.ts"
import type { Till } from "../till.ts"
import { absorbState } from "./absorb-state.ts"
import { refreshPill } from "./connection-pill.ts"
import { makeInOrderOfTabs } from "./in-order.ts"
import { isQueueable, OfflineQueue, type OfflineQueueEntry, queueKey, subjectOf } from "./offline-queue.ts"
import {
  type Payload,
  type RegisterAnswer,
  type RegisterClient,
  RegisterFailure,
  type RegisterOperation,
  type RegisterReply,
} from "./register-client.ts"
import { isTaken, makeReplay } from "./replay.ts"
import { ReplyOrder } from "./reply-order.ts"
import { get, post } from "./requests.ts"
import { makeSoldTickets } from "./sold-tickets.ts"

const isFailure = (error: unknown, reason: RegisterFailure["reason"]): boolean =>
  error instanceof RegisterFailure && error.reason === reason

/** Gives up waiting after a while; the answer may still come through the failure's `pending`. */
const within = (till: Till, pending: Promise<RegisterAnswer>, millis: number): Promise<RegisterAnswer> => {
  const { setTimeout, clearTimeout } = till.environment
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new RegisterFailure("timeout", { pending })), millis)
    pending.then(resolve, reject).finally(() => clearTimeout(timer))
  })
}

const SEEN_WHEN_DONE: ReadonlyArray<RegisterOperation> = ["moveTicket", "reserve", "voidTicket"]

const isDone = ({ tickets, tables }: RegisterReply, operation: RegisterOperation, asked: Payload): boolean => {
  const { ticketId, toTableId, tableId, name, time } = asked
  if (operation === "voidTicket") return tickets?.[String(ticketId)] === undefined
  const table = tables?.[String(toTableId ?? tableId)]
  if (operation === "moveTicket") return table?.ticketId === ticketId
  return table?.status === "reserved" && table.name === name && table.time === time
}

/** A ticket that was sold while its move waited needs no table any more. */
const isSold = ({ sales }: RegisterReply, { ticketId }: Payload): boolean =>
  sales?.some((sale) => sale.ticketId === ticketId) === true

const QUEUED: RegisterAnswer = { status: 0, j: { queued: true }, offline: true }

/** For so long a change may be on its way before the till says so. */
const SLOW_MS = 2000

type Options = {
  readonly till: () => Till
  readonly environment: Till["environment"]
  readonly shopKey: string
  readonly online: boolean
}

/** `till` is asked for at each use, since the client is a part of it. */
export const makeRegisterClient = ({ till, environment, shopKey, ...start }: Options): RegisterClient => {
  const queue = new OfflineQueue(environment.window.localStorage, shopKey)
  const address = () => `/api/register${till().settings.shopQuery}`
  let { online } = start
  let absorbed = 0
  let lastFullStateAt = 0
  let polling: Promise<void> | undefined

  // An older save on its way must not arrive after a newer one.
  const inOrder = makeInOrderOfTabs(environment, queueKey(shopKey))

  const order = new ReplyOrder()

  const request = async (operation: RegisterOperation, payload: Payload): Promise<RegisterAnswer> => {
    const asked = order.ask(subjectOf(payload))
    const { terminal } = till().settings
    const answer = await post(till(), address(), { ...payload, op: operation, terminal })
    order.answered(answer.j, asked)
    return answer
  }

  const fetchState = async (): Promise<RegisterReply | null> => {
    const { status, reply } = await get(till(), address())
    if (status === 200 && reply?.tickets) return reply
    if (status === 401 || status === 403) return null
    // Something on the way answered, or the register has trouble.
    throw new RegisterFailure("network")
  }

  /** The state as an answer to what was to be done `about` a ticket. */
  const answerOfState = async (about?: string): Promise<RegisterReply | null> => {
    const asked = order.ask(about)
    const shop = await fetchState()
    if (shop === null) return null
    const j = { ...shop, ok: true }
    order.answered(j, asked)
    return j
  }

  const soldTickets = makeSoldTickets({ till, request })

  /**
   * What was done before, without an answer, is refused now: the table is taken, by the same ticket or guests. And what is
   * done now may be answered by something on the way that couldn't wait.
   */
  const unlessDone = async (
    operation: RegisterOperation,
    payload: Payload,
    waited = false,
  ): Promise<RegisterAnswer> => {
    const answer = await request(operation, payload)
    if (answer.status < 400 || !SEEN_WHEN_DONE.includes(operation)) return answer
    const j = await answerOfState(subjectOf(payload)).catch(() => null)
    if (j === null || !(isDone(j, operation, payload) || (waited && isSold(j, payload)))) return answer
    return { status: 200, j }
  }

  const call = (operation: RegisterOperation, payload: Payload = {}, timeoutMillis?: number) => {
    const pending = unlessDone(operation, payload)
    return timeoutMillis === undefined ? pending : within(till(), pending, timeoutMillis)
  }

  const absorb = (reply: RegisterReply | null | undefined): void => {
    if (!reply) return
    absorbed += 1
    if (reply.tickets && reply.shift !== undefined) lastFullStateAt = Date.now()
    const { state } = till()
    const known = state.register.tickets
    absorbState(state, reply)
    recordLateCheques(till())
    tellLateSales(till(), reply.sales)
    const outdated = order.outdatedIn(reply)
    const newerHere = new Set([...outdated, ...state.ownTickets])
    const { tickets, tables } = [...newerHere].reduce<OpenTickets>((open, id) => {
      const ticket = known[id]
      return ticket === undefined ? withoutTicket(open, id) : withTicket(open, ticket)
    }, state.register)
    Object.assign(state.register, { tickets, tables })
  }

  const setOnline = (next: boolean): void => {
    if (next === online) return
    online = next
    till().render()
    if (online && queue.entries.length > 0 && !replay.running()) replay.schedule(60)
  }

  const markContact = (): void => {
    setOnline(true)
    till().addOns.tell("onContact")
  }

  const underWay = new Set<string>()
  const isInHand = ({ id, payload }: OfflineQueueEntry): boolean =>
    underWay.has(id) || isBeingSaved(till(), subjectOf(payload) ?? "")
  const isSlow = ({ payload, ts }: OfflineQueueEntry): boolean =>
    till().state.pendingSave?.ticket.id !== subjectOf(payload) && Date.now() - ts >= SLOW_MS
  const waiting = (): ReadonlyArray<OfflineQueueEntry> =>
    queue.entries.filter((entry) => !online || !queue.isOwn(entry) || !isInHand(entry) || isSlow(entry))

  const keep = (op: RegisterOperation, payload: Payload, dropped?: SentTicket): OfflineQueueEntry => {
    const { agreed, register } = till().state
    const told = op === "saveTicket" ? agreed.get(subjectOf(payload) ?? "") : undefined
    const entry = { id: till().newId("oq"), op, payload, ts: Date.now() }
    if (dropped) queue.addDrop(entry, dropped)
    else queue.add(entry, { had: told ? [sentTicket(till(), told)] : [], service: register.shift?.openedAt })
    return entry
  }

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
      void replay.run()
      return QUEUED
    }
    // What was ordered stays. Anything else was only asked for, and the answer is no.
    if (entry.op !== "saveTicket") queue.remove(entry.id)
    else if (answer.status < 500) replay.told(entry)
    else replay.schedule()
    return answer
  }

  const sendKept = async (entry: OfflineQueueEntry): Promise<RegisterAnswer> => {
    underWay.add(entry.id)
    const slow = till().environment.setTimeout(() => refreshPill(till()), SLOW_MS)
    try {
      const answer = await deliver(entry)
      if (answer === null) return { status: 0, j: { ok: false } }
      // Something on the way answered in the register's place.
      if (answer.status < 400 && !isTaken(answer)) throw new RegisterFailure("network")
      markContact()
      return isTaken(answer) ? answer : takeRefusal(entry, answer)
    } catch (error) {
      if (isFailure(error, "auth")) throw error
      if (entry.op === "voidTicket") queue.drop(subjectOf(entry.payload))
      setOnline(false)
      return QUEUED
    } finally {
      till().environment.clearTimeout(slow)
      underWay.delete(entry.id)
      refreshPill(till())
    }
  }

  const sendOnce = async (operation: RegisterOperation, payload: Payload): Promise<RegisterAnswer> => {
    try {
      const answer = await call(operation, payload)
      markContact()
      return answer
    } catch (error) {
      if (isFailure(error, "auth")) throw error
      setOnline(false)
      return { status: 0, j: {}, offline: true }
    }
  }

  const send: RegisterClient["send"] = async (operation, payload = {}) => {
    if (!isQueueable(operation)) return sendOnce(operation, payload)
    const entry = keep(operation, payload)
    return inOrder(subjectOf(payload), () => sendKept(entry))
  }

  const drop: RegisterClient["drop"] = async (seen) => {
    const entry = keep("voidTicket", { ticketId: seen.id }, seen)
    return inOrder(seen.id, () => sendKept(entry))
  }

  const save: RegisterClient["save"] = (ticket) =>
    inOrder(ticket.id, () => {
      const waits = queue.saveOf(ticket.id)
      if (waits !== undefined) return sendKept(waits)
      const entry = keep("saveTicket", { ticket })
      queue.setHad(entry, [ticket])
      return sendKept(entry)
    })

  const takePoll = async (): Promise<void> => {
    const before = absorbed
    try {
      const { status, reply } = await get(till(), address())
      markContact()
      if (status === 401) return
      if (reply === null) return setOnline(false)
      if (!reply.tickets) return
      // An operation that was answered meanwhile knows more than this state does.
      if (absorbed === before) absorb(reply)
      followRegister(till())
      if (till().state.sheet === null) till().render()
    } catch {
      setOnline(false)
    }
  }

  const poll = (): Promise<void> => {
    polling ??= takePoll().finally(() => {
      polling = undefined
    })
    return polling
  }

  const replay = makeReplay({
    till,
    queue,
    deliver: (entry) => deliver(entry, true),
    inOrder,
    isInHand,
    absorb,
    poll,
    setOnline,
  })

  return {
    call,
    keep: (operation, payload) => void keep(operation, payload),
    send,
    drop,
    save,
    poll,
    absorb,
    setOnline,
    markContact,
    ask: async (service, body) => {
      if (body !== undefined) return post(till(), service, body)
      const { status, reply } = await get(till(), service)
      return { status, j: reply ?? {} }
    },
    fetchState,
    online: () => online,
    connection: () => (!online ? "off" : replay.running() || waiting().length > 0 ? "sync" : "on"),
    waiting,
    keeps: (ticketId) => queue.saveOf(ticketId) !== undefined,
    isOwn: (entry) => queue.isOwn(entry),
    flush: () => replay.run(),
    flushing: () => replay.running(),
    scheduleFlush: (millis) => replay.schedule(millis),
    close: (ticketId) => {
      queue.drop(ticketId)
      order.changed(ticketId)
    },
    lastFullStateAt: () => lastFullStateAt,
  }
}
