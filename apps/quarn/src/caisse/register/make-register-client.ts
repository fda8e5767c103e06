import { type OpenTickets, withoutTicket, withTicket } from "../rules/open-tickets.ts"
import { followRegister } from "../ticket/current-ticket.ts"
import type { Till } from "../till.ts"
import { absorbState } from "./absorb-state.ts"
import { refreshPill } from "./connection-pill.ts"
import { makeInOrder } from "./in-order.ts"
import { isQueueable, OfflineQueue, subjectOf } from "./offline-queue.ts"
import {
  type Payload,
  type RegisterAnswer,
  type RegisterClient,
  RegisterFailure,
  type RegisterOperation,
  type RegisterReply,
} from "./register-client.ts"
import { makeReplay } from "./replay.ts"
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

type Options = {
  readonly till: () => Till
  readonly storage: Till["environment"]["localStorage"]
  readonly shopKey: string
  readonly online: boolean
}

/** `till` is asked for at each use, since the client is a part of it. */
export const makeRegisterClient = ({ till, storage, shopKey, ...start }: Options): RegisterClient => {
  const queue = new OfflineQueue(storage, shopKey)
  const address = () => `/api/register${till().settings.shopQuery}`
  let { online } = start
  let absorbed = 0
  let lastFullStateAt = 0
  let polling: Promise<void> | undefined

  // An older save on its way must not arrive after a newer one.
  const inOrder = makeInOrder()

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
    return status === 200 && reply?.tickets ? reply : null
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
    const asked = order.ask(subjectOf(payload))
    const shop = await fetchState().catch(() => null)
    if (shop === null || !(isDone(shop, operation, payload) || (waited && isSold(shop, payload)))) return answer
    const j = { ...shop, ok: true }
    order.answered(j, asked)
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
    const newerHere = new Set([...order.outdatedIn(reply), ...state.ownTickets])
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

  const keep = (op: RegisterOperation, payload: Payload): RegisterAnswer => {
    if (!isQueueable(op)) return { status: 0, j: {}, offline: true }
    queue.add({ id: till().newId("oq"), op, payload, ts: Date.now() })
    refreshPill(till())
    return { status: 0, j: { queued: true }, offline: true }
  }

  const sendOrKeep = async (operation: RegisterOperation, payload: Payload): Promise<RegisterAnswer> => {
    try {
      const answer = await call(operation, payload)
      if (answer.status < 400) {
        // What waits is older than what the register just took.
        if (operation === "saveTicket" || operation === "voidTicket") queue.drop(subjectOf(payload), ["saveTicket"])
        // A save takes the ticket to its table, too.
        for (const { id, op, payload: moved } of queue.entries)
          if (op === "moveTicket" && isDone(answer.j, op, moved)) queue.remove(id)
        order.changed(subjectOf(payload))
      }
      markContact()
      // The register has yet to hear that the table is free.
      if (answer.j.error !== "table_busy" || !queue.freesTables) return answer
      const kept = keep(operation, payload)
      void replay.run()
      return kept
    } catch (error) {
      if (isFailure(error, "auth")) throw error
      const kept = keep(operation, payload)
      setOnline(false)
      return kept
    }
  }

  const send: RegisterClient["send"] = (operation, payload = {}) =>
    inOrder(subjectOf(payload), () => sendOrKeep(operation, payload))

  const takePoll = async (): Promise<void> => {
    const before = absorbed
    try {
      const { status, reply } = await get(till(), address())
      markContact()
      if (status === 401) return
      if (reply === null) return setOnline(false)
      // An operation that was answered meanwhile knows more than this state does.
      if (!reply.tickets || absorbed !== before) return
      absorb(reply)
      if (till().state.sheet !== null) return
      followRegister(till())
      till().render()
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
    call: (operation, payload = {}) => unlessDone(operation, payload, true),
    inOrder,
    changed: (ticketId) => order.changed(ticketId),
    absorb,
    poll,
    setOnline,
  })

  return {
    call,
    send,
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
    connection: () => (!online ? "off" : replay.running() || queue.entries.length > 0 ? "sync" : "on"),
    waiting: () => queue.entries,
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
