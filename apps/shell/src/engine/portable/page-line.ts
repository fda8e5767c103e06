import { ViewFailed } from "@ferrune/engine"
import { Deferred, Effect } from "effect"
import type { PageCommand, Request } from "./command.ts"
import type { RequestFailed, Transport } from "./transport.ts"

type PageRequest = Extract<Request, { readonly op: "script" | "capture" }>
type WithoutPage<Command> = Command extends unknown ? Omit<Command, "id"> : never

/** What goes from one page to the engine. Commands wait until the engine has made the page. */
export interface PageLine {
  readonly ready: Effect.Effect<void, ViewFailed>
  readonly queue: (command: PageCommand) => void
  readonly request: (request: WithoutPage<PageRequest>) => Effect.Effect<unknown, ViewFailed | RequestFailed>
  /** Whether commands still have somewhere to go. */
  readonly isOpen: () => boolean
  readonly open: () => void
  /** The page couldn't be made: everything is dropped from here on. */
  readonly fail: (message: string) => void
  readonly close: () => void
}

export const makePageLine = (transport: Transport, id: number): PageLine => {
  const ready = Deferred.makeUnsafe<void, ViewFailed>()
  const closed = Deferred.makeUnsafe<never, ViewFailed>()
  let waiting: Array<PageCommand> | undefined = []
  let isOpen = true

  const failure = (cause: unknown) => Effect.fail(new ViewFailed({ cause }))

  const end = (reason: string) => {
    isOpen = false
    waiting = []
    Deferred.doneUnsafe(ready, failure(reason))
  }

  return {
    ready: Deferred.await(ready),
    isOpen: () => isOpen,
    queue: (command) => {
      if (!isOpen) return
      if (waiting) waiting.push(command)
      else transport.send({ id, ...command })
    },
    request: (request) =>
      Effect.gen(function* () {
        yield* Deferred.await(ready)
        // Checked first, or a closed page would still be sent the request.
        if (Deferred.isDoneUnsafe(closed)) return yield* Deferred.await(closed)
        return yield* Effect.raceFirst(transport.request({ id, ...request }), Deferred.await(closed))
      }),
    open: () => {
      if (!isOpen || waiting === undefined) return
      const commands = waiting
      waiting = undefined
      for (const command of commands) transport.send({ id, ...command })
      Deferred.doneUnsafe(ready, Effect.void)
    },
    fail: end,
    close: () => {
      Deferred.doneUnsafe(closed, failure("Page closed"))
      end("Closed before ready")
      transport.send({ id, op: "dispose" })
    },
  }
}
