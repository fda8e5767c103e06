/*
 * Turns commands into JSON lines for the WebKit module and its lines back into events. A request
 * carries a serial, and the `Result` with the same number settles it; other events go to the
 * listeners. Key requests stay in here: they go to the runner of the page that asked, and its
 * answer leaves as a command. One flag, set by `quit`, ends all writing.
 */
import { Effect, Schema } from "effect"
import type { Command, Request } from "../portable/command.ts"
import { Event, RequestFailed, type Transport } from "../portable/transport.ts"
import { WEBKIT_KEYS_SCRIPT } from "../webauthn/document-scripts.ts"
import type { SecurityKeyRunner } from "../webauthn/host.ts"

const ANSWERS_WITHIN = "15 seconds"

/** A page's security-key script asks; the number is the page's. */
const KeyRequest = Schema.TaggedStruct("SecurityKey", {
  id: Schema.Int,
  serial: Schema.Int,
  origin: Schema.String,
  request: Schema.String,
})
type KeyRequest = typeof KeyRequest.Type

/**
 * A line that isn't JSON, or fits neither schema, decodes to `None` and is dropped by `receive`.
 */
const decodeLine = Schema.decodeUnknownOption(Schema.fromJsonString(Schema.Union([Event, KeyRequest])))

/** The security keys of each page with a profile, from its making to its end. */
const makePageKeys = (makeRunner: (() => SecurityKeyRunner) | undefined, send: (command: Command) => void) => {
  const runners = new Map<number, SecurityKeyRunner>()

  const drop = (page: number) => {
    runners.get(page)?.cancel()
    runners.delete(page)
  }

  const answer = async ({ id, serial, origin, request }: KeyRequest) => {
    const runner = runners.get(id)
    const value = await runner?.request(origin, request)
    // The page may have ended during the wait, or its number may have been given a new runner.
    // Comparing the runners keeps an old answer from a new page; a runner that was merely
    // cancelled still matches, so its answer goes out.
    if (value !== undefined && runners.get(id) === runner) send({ op: "securityKey", id, serial, value })
  }

  return {
    answer,
    /** What the module gets to hear of a command. */
    follow: (command: Command): Command => {
      // A runner lives from `create` to `dispose`, and one is made only for a page with a profile.
      if (command.op === "dispose") drop(command.id)
      if (command.op !== "create" || command.profile === null || makeRunner === undefined) return command
      runners.set(command.id, makeRunner())
      return { ...command, keyScript: WEBKIT_KEYS_SCRIPT }
    },
    /** The document that asked is gone. */
    cancel: (page: number) => runners.get(page)?.cancel(),
    end: () => [...runners.keys()].forEach(drop),
  }
}

const makeRequests = (write: (request: Request & { readonly serial: number }) => void) => {
  const pending = new Map<number, (answer: Effect.Effect<unknown, RequestFailed>) => void>()
  let lastSerial = 0

  const fail = (cause: unknown) => Effect.fail(new RequestFailed({ cause }))

  const request: Transport["request"] = (request) =>
    Effect.callback<unknown, RequestFailed>((resume) => {
      const serial = ++lastSerial
      // Stored before the write, so that an answer arriving during it finds its request.
      pending.set(serial, resume)
      try {
        write({ ...request, serial })
      } catch (cause) {
        pending.delete(serial)
        resume(fail(cause))
      }
      // Runs when the request is interrupted, as by the timeout. A late `Result` then finds
      // nothing to resume.
      return Effect.sync(() => pending.delete(serial))
    }).pipe(Effect.timeoutOrElse({ duration: ANSWERS_WITHIN, orElse: () => fail("WebKit request timed out") }))

  return {
    request,
    // Here `id` is the serial of a request, not the number of a page. An unknown one is ignored.
    settle: ({ id, value, error }: Extract<Event, { readonly _tag: "Result" }>) => {
      const resume = pending.get(id)
      pending.delete(id)
      resume?.(error === undefined ? Effect.succeed(value) : fail(error))
    },
    refuse: fail("WebKit stopped"),
    end: () => {
      for (const resume of pending.values()) resume(fail("WebKit stopped"))
      pending.clear()
    },
  }
}

interface WebKitLine {
  readonly transport: Transport
  /** Takes one line of the module's. */
  readonly receive: (line: string) => void
}

/**
 * Speaks with the WebKit module: a line for each command, and one for each event. Where there are security keys, each page
 * of a profile gets a runner for them.
 */
export const webKitTransport = (
  write: (line: string) => void,
  stop: () => void,
  makeKeyRunner?: () => SecurityKeyRunner,
): WebKitLine => {
  const listeners = new Set<(event: Event) => void>()
  let isStopped = false

  const put = (command: object) => {
    if (!isStopped) write(JSON.stringify(command))
  }
  const keys = makePageKeys(makeKeyRunner, put)
  const requests = makeRequests(put)

  const hear = (event: Event | KeyRequest) => {
    if (event._tag === "SecurityKey") return void keys.answer(event)
    if (event._tag === "Result") return requests.settle(event)
    // These events mean that the document which asked is going or gone, so its key request is
    // cancelled before the listeners hear of it.
    if (event._tag === "Start" || event._tag === "Commit" || event._tag === "Crash") keys.cancel(event.id)
    // Goes through a copy, so that a listener added or removed meanwhile doesn't change this
    // round.
    for (const listener of [...listeners]) listener(event)
  }

  const transport: Transport = {
    name: "WebKit",
    isolatedWorlds: true,
    listen: (listener) => {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    send: (command) => {
      // Checked before `follow` as well as in `put`; otherwise a `create` after the stop would
      // still make a runner.
      if (!isStopped) put(keys.follow(command))
    },
    // Suspended, so the flag is read when the request runs and not when it is built.
    request: (request) => Effect.suspend(() => (isStopped ? requests.refuse : requests.request(request))),
    quit: () => {
      if (isStopped) return
      // Set first, so that nothing the following steps set off can still write, and a second
      // `quit` returns at once.
      isStopped = true
      keys.end()
      stop()
      requests.end()
    },
  }

  const receive = (line: string) => {
    const event = decodeLine(line)
    if (event._tag === "Some") hear(event.value)
    else console.warn("Invalid WebKit event", line.slice(0, 200))
  }
  return { transport, receive }
}
