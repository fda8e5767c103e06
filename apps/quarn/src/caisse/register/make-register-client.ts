import type { RegisterTicket } from "../records/register-state.ts"
import { followRegister } from "../ticket/follow-register.ts"
import type { Till } from "../till.ts"
import { absorbState } from "./absorb-state.ts"
import { refreshPill } from "./connection-pill.ts"
import { makeInOrder } from "./in-order.ts"
import { isQueueable, OfflineQueue, subjectOf, ticketIdOf } from "./offline-queue.ts"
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
    try {
      const answer = await post(till(), address(), { ...payload, op: operation, terminal })
      order.answered(answer.j, answer.status < 400 ? asked : { at: asked.at, about: undefined })
      return answer
    } finally {
      order.ended(asked)
    }
  }

  const requestState = async () => {
    const asked = order.ask()
    try {
      const answer = await get(till(), address())
      if (answer.reply !== null) order.answered(answer.reply, asked)
      return answer
    } finally {
      order.ended(asked)
    }
  }

  const follow = (reply: RegisterReply): boolean =>
    followRegister(till(), reply, {
      about: order.subjectOf(reply),
      isLate: (ticketId) => order.isLate(reply, ticketId),
    })

  const call = (operation: RegisterOperation, payload: Payload = {}, timeoutMillis?: number) => {
    const pending = request(operation, payload)
    return timeoutMillis === undefined ? pending : within(till(), pending, timeoutMillis)
  }

  const absorb = (reply: RegisterReply | null | undefined): void => {
    if (!reply) return
    absorbed += 1
    if (reply.tickets && reply.shift !== undefined) lastFullStateAt = Date.now()
    const { state } = till()
    const { tickets: knownTickets, tables: knownTables } = state.register
    absorbState(state, reply)
    const open = order.correct(reply, state.register, { tickets: knownTickets, tables: knownTables })
    const changed = follow(reply)
    // What waits here, or was refused, is newer than what the register tells.
    const { tickets, tables } = queue.applyTo(open)
    Object.assign(state.register, { tickets: { ...tickets, ...Object.fromEntries(state.ownTickets) }, tables })
    if (changed) till().render()
  }

  const setOnline = (next: boolean): void => {
    if (next === online) return
    online = next
    till().render()
    if (online && queue.length > 0 && !replay.running()) replay.schedule(60)
  }

  const markContact = (): void => {
    setOnline(true)
    till().addOns.tell("onContact")
  }

  /** What the register was told of a ticket last has arrived. */
  const settled = (ticketId: string | undefined): void => {
    queue.dropSaves(ticketId)
    order.changed(ticketId)
  }

  const enqueue = (op: RegisterOperation, payload: Payload, ticket: RegisterTicket | undefined): void => {
    queue.add({ id: till().newId("oq"), op, payload, ts: Date.now(), ...(ticket ? { ticket } : {}) })
    refreshPill(till())
  }

  const keep: RegisterClient["keep"] = (operation, payload, ticket) => {
    const queued = isQueueable(operation)
    if (queued) enqueue(operation, payload, ticket)
    setOnline(false)
    return { status: 0, j: queued ? { queued } : {}, offline: true }
  }

  const sendOrKeep: RegisterClient["send"] = async (operation, payload = {}, ticket) => {
    try {
      const answer = await call(operation, payload)
      // What waits is older than what the register just took.
      if (answer.status < 400) settled(ticketIdOf(operation, payload))
      markContact()
      return answer
    } catch (error) {
      if (isFailure(error, "auth")) throw error
      return keep(operation, payload, ticket)
    }
  }

  const send: RegisterClient["send"] = (operation, payload = {}, ticket) =>
    inOrder(ticketIdOf(operation, payload), () => sendOrKeep(operation, payload, ticket))

  const takePoll = async (): Promise<void> => {
    const before = absorbed
    try {
      const { status, reply } = await requestState()
      markContact()
      if (status === 401) return
      if (reply === null) return setOnline(false)
      // An operation that was answered meanwhile knows more than this state does.
      if (!reply.tickets || absorbed !== before) return
      absorb(reply)
      const { view, sheet } = till().state
      if (sheet === null && (view === "floor" || view === "waiting")) till().render()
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

  const fetchState: RegisterClient["fetchState"] = async () => {
    const { status, reply } = await requestState()
    return status === 200 && reply?.tickets ? reply : null
  }

  const replay = makeReplay({
    till,
    queue,
    call,
    inOrder,
    changed: (ticketId) => order.changed(ticketId),
    absorb,
    poll,
    setOnline,
  })

  return {
    call,
    send,
    keep,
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
    catchUp: async () => {
      const reply = await fetchState()
      if (reply !== null && follow(reply)) till().render()
      return reply
    },
    online: () => online,
    connection: () => (!online ? "off" : replay.running() || queue.length > 0 ? "sync" : "on"),
    waiting: () => queue.length,
    flush: () => replay.run(),
    flushing: () => replay.running(),
    scheduleFlush: (millis) => replay.schedule(millis),
    holdsSave: (ticketId) => queue.holdsSave(ticketId),
    waitingTicket: (ticketId) => queue.ticketOf(ticketId),
    close: settled,
    lastFullStateAt: () => lastFullStateAt,
  }
}
