/*
 * Runs an agent's script and lets it make further requests. Each call from the script has its
 * bytes turned into text, is decoded by the schema of its request and goes to the ordinary handler
 * with the same client number, so the questions and refusals of that handler hold here too.
 * Whatever comes of it is turned into a plain answer for the script, and the script's own result
 * goes out through pictureOut.
 */
import { ControlError, ControlRpcs, NOT_IN_CODE, payloadCodec, REQUEST_NAMES, type RequestName } from "@ferrune/control"
import { Cause, Effect, Exit, Schema } from "effect"
import { pictureOut } from "../picture-out.ts"
import { type CallAnswer, runCode } from "../script-runner.ts"
import type { AnsweredRequest, Handler, Handlers, Means } from "./handler.ts"

/**
 * Used when the agent gives no timeout of its own: one minute for the whole script.
 */
const CODE_TIMEOUT_MS = 60_000
const CODE_TAGS = REQUEST_NAMES.filter((name) => !NOT_IN_CODE.includes(name))
/** Bytes that one request gave can be passed to another. */
const PICTURE_FIELDS = ["image", "backgroundImage"]

const withTextBytes = (payload: unknown): unknown => {
  // A call without a payload counts as one with no fields. Other values that aren't plain objects,
  // such as 5 or a list, pass unchanged for the decoder to judge.
  if (typeof payload !== "object" || payload === null || Array.isArray(payload)) return payload ?? {}
  const encode = ([name, value]: [string, unknown]) =>
    PICTURE_FIELDS.includes(name) && value instanceof Uint8Array
      ? [name, Buffer.from(value).toString("base64")]
      : [name, value]
  return Object.fromEntries(Object.entries(payload).map(encode))
}

/**
 * Built once at load. Decoding gives an Exit instead of throwing, so a wrong payload can be
 * answered like any other refusal.
 */
const decoders = new Map(
  [...ControlRpcs.requests].map(([name, { payloadSchema }]) => [
    name,
    Schema.decodeUnknownExit(payloadCodec(payloadSchema as Schema.Codec<unknown>)),
  ]),
)

const refused = ({ reason, message }: ControlError): CallAnswer => ({ ok: false, reason, message })

const answerOf = (exit: Exit.Exit<unknown, unknown>): CallAnswer => {
  if (Exit.isSuccess(exit)) return { ok: true, value: exit.value }
  // A ControlError keeps its reason for the script; anything else, such as a TypeError thrown in a
  // handler, becomes a PageError with its message.
  const failure = Cause.squash(exit.cause)
  if (failure instanceof ControlError) return refused(failure)
  return { ok: false, reason: "PageError", message: failure instanceof Error ? failure.message : String(failure) }
}

/** The request that makes others, through the same handlers as all others. */
export const codeHandlers = ({ road, automation }: Means, others: () => Handlers) => {
  const call = (client: number) => (tag: RequestName, payload: unknown) =>
    Effect.suspend((): Effect.Effect<CallAnswer> => {
      const decoded = decoders.get(tag)?.(withTextBytes(payload))
      if (decoded === undefined || Exit.isFailure(decoded)) {
        const problem = decoded === undefined ? "unknown" : String((Cause.squash(decoded.cause) as Error).message)
        return Effect.succeed({ ok: false, reason: "Invalid", message: `vesk.${tag}: ${problem}` })
      }
      // The handlers are fetched at the time of the call, so the full set may be put together
      // after this one.
      const handler = others()[tag as AnsweredRequest] as Handler<AnsweredRequest>
      return Effect.map(
        Effect.exit(handler(decoded.value as never, client) as Effect.Effect<unknown, unknown>),
        answerOf,
      )
    })

  return {
    run_code: Effect.fnUntraced(function* ({ code, timeout = CODE_TIMEOUT_MS }, client) {
      yield* road.enterBrowser(client, "run_code")
      const run = { automation, code, timeoutMs: timeout, tags: CODE_TAGS, call: call(client) }
      const { value, logs, ms } = yield* runCode(run)
      return pictureOut(value, logs, ms)
    }),
  } satisfies Partial<Handlers>
}
