import type { SessionFailed, SessionFetchOptions, WebAnswer } from "@ferrune/engine"
import { makerAddresses, type ProfileId } from "@ferrune/protocol"
import { Effect, Schema } from "effect"

/** One request with the cookies that the profile's own tabs have. */
export type FetchForProfile = (
  profile: ProfileId,
  url: string,
  options: SessionFetchOptions,
) => Effect.Effect<WebAnswer, SessionFailed>

/** Nothing usable came: no connection, a redirect, a broken body. */
export class NoAnswer extends Schema.TaggedError<NoAnswer>()("NoAnswer", { cause: Schema.Defect() }) {}
/** The service sent more than it was asked for. */
export class AnswerTooLong extends Schema.TaggedError<AnswerTooLong>()("AnswerTooLong", {}) {}
/** The service answered with another shape or type than it should. */
export class StrangeAnswer extends Schema.TaggedError<StrangeAnswer>()("StrangeAnswer", {}) {}

interface ServiceCall {
  readonly url: string
  /** The workspace that the management service is to answer for. */
  readonly scope?: string
  /** Sent as JSON, from the service's own origin. */
  readonly body?: object
  readonly maxBytes: number
  /** Milliseconds in which the answer must begin, when it may take long. */
  readonly answersWithin?: number
  /** JSON, when it isn't a page. */
  readonly accept?: "text/html"
}

const optionsOf = ({ url, scope = "", body, maxBytes, accept, answersWithin }: ServiceCall): SessionFetchOptions => ({
  redirect: "error",
  cached: false,
  maxBytes,
  ...(answersWithin !== undefined && { answersWithin }),
  method: body ? "POST" : "GET",
  headers: {
    Accept: accept ?? "application/json",
    ...(scope && { "x-manage-scope": scope }),
    ...(body && { "Content-Type": "application/json", Origin: URL.parse(url)?.origin ?? "" }),
  },
  ...(body && { body: JSON.stringify(body) }),
})

/** Asks one of the maker's services. It never follows a redirect, which could lead the request to another server. */
export const callService = (fetch: FetchForProfile, profile: ProfileId, call: ServiceCall) =>
  fetch(profile, call.url, optionsOf(call)).pipe(
    Effect.mapError(({ cause }) => (cause instanceof RangeError ? new AnswerTooLong() : new NoAnswer({ cause }))),
  )

export const hasType = ({ headers }: WebAnswer, type: string): boolean =>
  headers.get("content-type")?.toLowerCase().includes(type) === true

/** The body of an answer in JSON, when it has that shape. */
export const readJson = <S extends Schema.Top & { readonly DecodingServices: never }>(answer: WebAnswer, shape: S) =>
  Effect.tryPromise({ try: () => answer.json(), catch: () => new StrangeAnswer() }).pipe(
    Effect.flatMap(Schema.decodeUnknownEffect(shape)),
    Effect.mapError(() => new StrangeAnswer()),
  )

export const managementApi = (path: string): string => `${makerAddresses.manageOrigin}/api/manage/${path}`
