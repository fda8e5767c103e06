import { tellLateSales } from "../payment/complete-sale.ts"
import { recordLateCheques } from "../payment/record-deferred-cheques.ts"
import { type OpenTickets, withoutTicket, withTicket } from "../rules/open-tickets.ts"
import { followRegister } from "../ticket/current-ticket.ts"
import { isBeingSaved, type SentTicket, sentTicket } from "../ticket/save-ticket.ts"
import type { Till } from "../till.ts"
import { absorbState } from "./absorb-state.ts"
import { refreshPill } from "./connection-pill.ts"
import { makeDelivery, QUEUED } from "./delivery.ts"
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
import { isTaken, makeReplay, type Replay } from "./replay.ts"
import { ReplyOrder } from "./reply-order.ts"
import { get, post } from "./requests.ts"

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

  const { deliver, takeRefusal } = makeDelivery({
    till,
    queue,
    order,
    replay: () => replay,
    request,
    unlessDone,
    fetchState,
    answerOfState,
  })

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

  const replay: Replay = makeReplay({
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
