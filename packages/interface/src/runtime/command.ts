/** How a command treats a running one of the same name in the same component. */
export type CommandMode = "overlap" | "replace"

type Run<Message> = (signal: AbortSignal) => Message | undefined | Promise<Message | undefined>

/** An order that `update` gives. Two are equal when their names and arguments are; tests compare them as values. */
export class Command<out Message> {
  readonly name: string
  readonly args: unknown
  readonly #mode: CommandMode
  readonly #run: Run<Message>

  constructor(name: string, args: unknown, mode: CommandMode, run: Run<Message>) {
    this.name = name
    this.args = args
    this.#mode = mode
    this.#run = run
  }

  get mode(): CommandMode {
    return this.#mode
  }

  run(signal: AbortSignal): Message | undefined | Promise<Message | undefined> {
    return this.#run(signal)
  }
}

export type CommandDefinition<Args, Result> = {
  readonly mode?: CommandMode
  /** Returns at once or later. The signal fires when the command is replaced or its component leaves. */
  readonly run: (args: Args, signal: AbortSignal) => Result | Promise<Result>
}

/** Names a command. What it returns takes the arguments and, optionally, the message to make of the result. */
export const command =
  <Args, Result = void>(name: string, { mode = "overlap", run }: CommandDefinition<Args, Result>) =>
  <Message = never>(args: Args, message?: (result: Result) => Message | undefined): Command<Message> =>
    new Command(name, args, mode, (signal) => {
      const result = run(args, signal)
      if (result instanceof Promise) return result.then((value) => message?.(value))
      return message?.(result)
    })

/** The commands that one component has running. */
export class RunningCommands<Message> {
  readonly #running = new Map<string, Set<AbortController>>()
  readonly #deliver: (message: Message) => void

  constructor(deliver: (message: Message) => void) {
    this.#deliver = deliver
  }

  start(command: Command<Message>): void {
    const same = this.#running.get(command.name) ?? new Set()
    if (command.mode === "replace") for (const controller of same) controller.abort()
    const controller = new AbortController()
    const finished = this.#run(command, controller.signal)
    if (finished === undefined) return
    void finished.finally(() => same.delete(controller))
    this.#running.set(command.name, same.add(controller))
  }

  end(): void {
    for (const same of this.#running.values()) for (const controller of same) controller.abort()
    this.#running.clear()
  }

  #run(command: Command<Message>, signal: AbortSignal): Promise<void> | undefined {
    const deliver = (message: Message | undefined) => {
      if (message !== undefined && !signal.aborted) this.#deliver(message)
    }
    const fail = (cause: unknown) => {
      if (!signal.aborted) reportError(new Error(`${command.name} failed`, { cause }))
    }
    try {
      const result = command.run(signal)
      if (result instanceof Promise) return result.then(deliver).catch(fail)
      deliver(result)
    } catch (cause) {
      fail(cause)
    }
    return undefined
  }
}
