import { sameFields } from "./same.ts"

/** Hands a value on and tells whether it became a message. */
export type Emit<Value> = (value: Value) => boolean

/** A source of messages that runs for as long as `subscriptions` names it with the same arguments. */
export class Subscription<out Message> {
  readonly name: string
  readonly args: object
  readonly #start: (emit: Emit<unknown>) => () => void
  readonly #message: (value: unknown) => Message | undefined

  constructor(
    name: string,
    args: object,
    start: (emit: Emit<unknown>) => () => void,
    message: (value: unknown) => Message | undefined,
  ) {
    this.name = name
    this.args = args
    this.#start = start
    this.#message = message
  }

  start(emit: Emit<unknown>): () => void {
    return this.#start(emit)
  }

  messageOf(value: unknown): Message | undefined {
    return this.#message(value)
  }

  isSameSourceAs(other: Subscription<unknown>): boolean {
    return this.name === other.name && sameFields(this.args, other.args)
  }
}

/** Names a subscription; `start` begins it and answers what ends it. */
export const subscription =
  <Args extends object, Value>(name: string, start: (args: Args, emit: Emit<Value>) => () => void) =>
  <Message>(args: Args, message: (value: Value) => Message | undefined): Subscription<Message> =>
    new Subscription(
      name,
      args,
      (emit) => start(args, emit),
      // Only `start` above emits into this mapper.
      (value) => message(value as Value),
    )

type Running<Message> = { subscription: Subscription<Message>; stop: () => void }

/** The subscriptions that one component has running. */
export class RunningSubscriptions<Message> {
  readonly #deliver: (message: Message) => void
  #running: ReadonlyArray<Running<Message>> = []

  constructor(deliver: (message: Message) => void) {
    this.#deliver = deliver
  }

  /** Keeps what is still wanted, ends the rest and starts what is new. */
  follow(wanted: ReadonlyArray<Subscription<Message>>): void {
    const before = new Set(this.#running)
    const next = wanted.map((subscription) => {
      const kept = [...before].find((running) => running.subscription.isSameSourceAs(subscription))
      if (kept === undefined) return { subscription, stop: undefined }
      before.delete(kept)
      kept.subscription = subscription
      return kept
    })
    for (const { stop } of before) stop()
    this.#running = next.map((entry) => (entry.stop === undefined ? this.#start(entry.subscription) : entry))
  }

  end(): void {
    this.follow([])
  }

  #start(subscription: Subscription<Message>): Running<Message> {
    const running = { subscription, stop: () => {} }
    running.stop = subscription.start((value) => {
      const message = running.subscription.messageOf(value)
      if (message === undefined) return false
      this.#deliver(message)
      return true
    })
    return running
  }
}
