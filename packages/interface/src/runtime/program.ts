import { type Command, RunningCommands } from "./command.ts"
import { RunningSubscriptions, type Subscription } from "./subscription.ts"

/** What `init` and `update` answer: the model, the commands to run and, from a child, a report for its parent. */
export type Next<Model, Message, Report = never> = readonly [
  model: Model,
  commands?: ReadonlyArray<Command<Message>>,
  report?: Report,
]

export type Behaviour<Args, Model, Message, Report> = {
  readonly init: (args: Args) => Next<Model, Message, Report>
  readonly update: (model: Model, message: Message, args: Args) => Next<Model, Message, Report>
  readonly subscriptions?: ((model: Model, args: Args) => ReadonlyArray<Subscription<Message>>) | undefined
}

type Outside<Report> = {
  readonly changed: () => void
  readonly report: (report: Report) => void
}

/** One living component without its drawing: takes messages one after the other and does what `update` says. */
export class Program<Args, Model, Message, Report> {
  readonly #behaviour: Behaviour<Args, Model, Message, Report>
  readonly #outside: Outside<Report>
  readonly #commands = new RunningCommands<Message>((message) => this.send(message))
  readonly #subscriptions = new RunningSubscriptions<Message>((message) => this.send(message))
  readonly #arrived: Array<Message> = []
  #first: Next<Model, Message, Report> | undefined
  #args: Args
  #model: Model
  #state: "new" | "idle" | "busy" | "ended" = "new"

  constructor(behaviour: Behaviour<Args, Model, Message, Report>, args: Args, outside: Outside<Report>) {
    this.#behaviour = behaviour
    this.#outside = outside
    this.#args = args
    this.#first = behaviour.init(args)
    this.#model = this.#first[0]
  }

  get model(): Model {
    return this.#model
  }

  start(): void {
    const first = this.#first
    this.#first = undefined
    this.#whileBusy(() => {
      if (first !== undefined) this.#take(first)
    })
  }

  readonly send = (message: Message): void => {
    if (this.#state === "ended") return
    this.#arrived.push(message)
    if (this.#state === "idle") this.#whileBusy(() => {})
  }

  follow(args: Args): void {
    this.#args = args
    if (this.#state === "idle") this.#whileBusy(() => this.#subscribe())
  }

  end(): void {
    this.#state = "ended"
    this.#commands.end()
    this.#subscriptions.end()
  }

  // A command or subscription may answer while its update is still being carried out; such messages wait their turn.
  #whileBusy(begin: () => void): void {
    this.#state = "busy"
    guarded(begin)
    for (let message = this.#next(); message !== undefined; message = this.#next()) {
      const taken = message
      guarded(() => this.#take(this.#behaviour.update(this.#model, taken, this.#args)))
    }
    if (this.#state === "busy") this.#state = "idle"
  }

  #next(): Message | undefined {
    return this.#state === "busy" ? this.#arrived.shift() : undefined
  }

  #take([model, commands = [], report]: Next<Model, Message, Report>): void {
    if (model !== this.#model) {
      this.#model = model
      this.#outside.changed()
    }
    this.#subscribe()
    for (const command of commands) this.#commands.start(command)
    if (report !== undefined) this.#outside.report(report)
  }

  #subscribe(): void {
    const { subscriptions } = this.#behaviour
    if (subscriptions !== undefined) this.#subscriptions.follow(subscriptions(this.#model, this.#args))
  }
}

// One failed update must not swallow the messages behind it.
const guarded = (step: () => void): void => {
  try {
    step()
  } catch (error) {
    reportError(error)
  }
}
