import { type ControlError, type ControlErrorReason, fail, type RequestName } from "@ferrune/control"
import type { ConsoleMessage, Engine } from "@ferrune/engine"
import { UntoldResult } from "@ferrune/platform"
import { Clock, Effect } from "effect"
import { noJson } from "../driving/no-json.ts"

const MAX_LOG_CHARS = 20_000
const LAST_LINE_CHARS = 200

export type CallAnswer =
  | { readonly ok: true; readonly value: unknown }
  | { readonly ok: false; readonly reason: ControlErrorReason; readonly message: string }

interface CodeRun {
  readonly automation: Engine["Service"]["automation"]
  /** The body of an asynchronous function. */
  readonly code: string
  readonly timeoutMs: number
  /** The requests that the script may make. */
  readonly tags: ReadonlyArray<RequestName>
  readonly call: (tag: RequestName, payload: unknown) => Effect.Effect<CallAnswer>
}

const wrapped = (code: string, tags: ReadonlyArray<string>): string => `(async (call) => {
  const request = (tag) => async (payload = {}) => {
    const answer = await call(tag, payload)
    if (answer.ok) return answer.value
    throw Object.assign(new Error(answer.reason + ": " + answer.message), { reason: answer.reason })
  }
  const vesk = Object.freeze(Object.fromEntries(${JSON.stringify(tags)}.map((tag) => [tag, request(tag)])))
  const sleep = (ms) => new Promise((resolve) => setTimeout(resolve, ms))
  const told = (part) => {
    try {
      return part instanceof Error || typeof part !== "object" ? part : JSON.stringify(part)
    } catch {
      return part
    }
  }
  for (const level of ["log", "debug", "info", "warn", "error"]) {
    const tell = console[level]
    console[level] = (...parts) => tell(...parts.map(told))
  }
  return await (async () => {
${code}
  })()
})(__vesk.call)`

/** Keeps what a script logs, up to a limit. */
const makeLog = () => {
  const lines: Array<string> = []
  let chars = 0
  const collect = ({ level, message }: ConsoleMessage): void => {
    if (chars > MAX_LOG_CHARS) return
    const line = level === "debug" || level === "info" ? message : `${level}: ${message}`
    chars += line.length
    lines.push(chars > MAX_LOG_CHARS ? `${line.slice(0, LAST_LINE_CHARS)} … (more output was dropped)` : line)
  }
  return { lines, collect }
}

const unknownRequest = (tag: string): CallAnswer => ({
  ok: false,
  reason: "Invalid",
  message: `vesk has no ${tag}`,
})

const messageOf = (cause: unknown): string => (cause instanceof Error ? cause.message : String(cause))

/** Runs a script of an agent in a sealed place of its own, which ends with the run and takes its calls along. */
export const runCode = Effect.fn("runCode")(function* ({
  automation,
  code,
  timeoutMs,
  tags,
  call,
}: CodeRun): Effect.fn.Return<
  { readonly value: unknown; readonly logs: ReadonlyArray<string>; readonly ms: number },
  ControlError
> {
  if (automation === undefined) return yield* fail("NotAvailable", "This engine does not support automation")
  const log = makeLog()
  const answer = (tag: string, payload: unknown) => {
    const known = tags.find((other) => other === tag)
    return known === undefined ? Effect.succeed(unknownRequest(tag)) : call(known, payload)
  }
  return yield* Effect.gen(function* () {
    const { page } = yield* automation.createScriptHost(answer, log.collect)
    const start = yield* Clock.currentTimeMillis
    const value = yield* page.run(wrapped(code, tags), true).pipe(
      Effect.mapError(({ cause }) =>
        cause instanceof UntoldResult
          ? noJson(cause.message)
          : fail("PageError", `The script threw: ${messageOf(cause)}`),
      ),
      Effect.timeoutOrElse({
        duration: timeoutMs,
        orElse: () => Effect.fail(fail("Timeout", `The script did not finish in ${timeoutMs / 1000}s`)),
      }),
    )
    return { value, logs: log.lines, ms: Math.round((yield* Clock.currentTimeMillis) - start) }
  }).pipe(Effect.scoped)
})
