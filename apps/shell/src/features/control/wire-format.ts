import { ControlRpcs, MAX_MESSAGE_CHARS, payloadCodec } from "@ferrune/control"
import type { Schema } from "effect"
import * as RpcSerialization from "effect/rpc/RpcSerialization"

const ndjson = RpcSerialization.makeNdjson({ maxBufferSize: MAX_MESSAGE_CHARS })

const payloads = new Set<Schema.Top>([...ControlRpcs.requests.values()].map(({ payloadSchema }) => payloadSchema))

type Message = Readonly<Record<string, unknown>>

/** A client may leave out what a request doesn't need. What is no message is answered as one, and keeps none from being read. */
const completed = (message: unknown): Message => {
  if (typeof message !== "object" || message === null || Array.isArray(message)) return {}
  const given = message as Message
  return given._tag === "Request" ? { ...given, payload: given.payload ?? {}, headers: [] } : given
}

interface Cause {
  readonly _tag: string
  readonly defect?: unknown
}

const textOf = (defect: unknown): string =>
  typeof defect === "string"
    ? defect
    : String((defect as { readonly message?: unknown } | undefined)?.message ?? defect)

/** Whatever went wrong with a request, its client hears of it in the same way. Only what was refused unread is a text. */
const asControlError = (cause: Cause): object => {
  if (cause._tag !== "Die") return cause
  const reason = typeof cause.defect === "string" ? "Invalid" : "PageError"
  const message = textOf(cause.defect).replace(/\s+/g, (space) => (space.includes("\n") ? " " : space))
  return { _tag: "Fail", error: { _tag: "ControlError", reason, message } }
}

const answered = (response: unknown): unknown => {
  const { _tag, exit } = response as { readonly _tag: string; readonly exit?: Message }
  if (_tag !== "Exit" || exit?._tag !== "Failure") return response
  return { ...(response as object), exit: { ...exit, cause: (exit.cause as ReadonlyArray<Cause>).map(asControlError) } }
}

const MEGABYTE = 1024 * 1024

const tooLong = (response: unknown, length: number): object => {
  const most = MAX_MESSAGE_CHARS / MEGABYTE
  const message = `The answer has ${Math.ceil(length / MEGABYTE)} MB, more than the ${most} MB of a message: ask for less at once`
  const cause = [{ _tag: "Fail", error: { _tag: "ControlError", reason: "Invalid", message } }]
  return { ...(response as object), exit: { _tag: "Failure", cause } }
}

const LINE_FEED = 10

/** The parser looks through all it has at each piece, which takes minutes for a long message. So it gets whole lines. */
const makeGatherer = () => {
  let pieces: Array<Uint8Array> = []
  let size = 0
  return (piece: Uint8Array): Uint8Array | undefined => {
    pieces.push(piece)
    size += piece.length
    // What is too long has to be refused before it ends.
    if (!piece.includes(LINE_FEED) && size <= MAX_MESSAGE_CHARS) return undefined
    const whole = Buffer.concat(pieces)
    pieces = []
    size = 0
    return whole
  }
}

/** One JSON message in each line. */
export const wireFormat: RpcSerialization.RpcSerialization["Service"] = {
  ...ndjson,
  codecFor: (schema) => (payloads.has(schema) ? payloadCodec(schema) : ndjson.codecFor(schema)),
  makeUnsafe: (options) => {
    const unread: Array<Message> = []
    const parser = ndjson.makeUnsafe({ ...options, onDecodeError: () => unread.push({ _tag: "(no JSON)" }) })
    const gather = makeGatherer()
    return {
      decode: (data) => {
        const lines = gather(typeof data === "string" ? Buffer.from(data) : data)
        return lines === undefined ? [] : [...parser.decode(lines), ...unread.splice(0)].map(completed)
      },
      encode: (response) => {
        const line = parser.encode(answered(response))
        const length = line?.length ?? 0
        return length > MAX_MESSAGE_CHARS ? parser.encode(tooLong(response, length)) : line
      },
    }
  },
}
