/*
 * Sends feedback reports to an HTTP endpoint and reads back where they were filed. A report is
 * encoded by its schema, posted, and the answer decoded; a failure at any of these steps becomes a
 * FeedbackNotSent whose message says which one it was.
 */
import { FeedbackFiled, FeedbackReport } from "@ferrune/protocol"
import { Context, Effect, Layer, Schema } from "effect"

class FeedbackNotSent extends Schema.TaggedError<FeedbackNotSent>()("FeedbackNotSent", {
  message: Schema.String,
}) {}

const FEEDBACK_ROUTE = "/v1/feedback"
const TIMEOUT_MS = 30_000

const because = (message: string) => new FeedbackNotSent({ message })

const encodeReport = Schema.encodeEffect(Schema.fromJsonString(FeedbackReport))
const decodeFiled = Schema.decodeUnknownEffect(FeedbackFiled)

const post = (url: string, body: string) =>
  Effect.tryPromise({
    try: async () => {
      const headers = { "content-type": "application/json" }
      const response = await fetch(url, { method: "POST", headers, body, signal: AbortSignal.timeout(TIMEOUT_MS) })
      // fetch resolves for error statuses too, so they are thrown here to reach the catch below.
      if (!response.ok) throw new Error(`The server answered ${response.status}`)
      // A body that isn't JSON becomes undefined, which the decoder then refuses as an unexpected
      // answer.
      return response.json().catch(() => undefined)
    },
    catch: (cause) => because(cause instanceof Error ? cause.message : String(cause)),
  })

export class Feedback extends Context.Service<
  Feedback,
  { readonly send: (report: FeedbackReport) => Effect.Effect<FeedbackFiled, FeedbackNotSent> }
>()("vesk/Feedback") {
  /** Posts each report to the endpoint, which answers where it is filed. */
  static readonly layer = (endpoint: string) =>
    Layer.succeed(Feedback, {
      send: Effect.fn("Feedback.send")(function* (report: FeedbackReport) {
        const text = yield* Effect.mapError(encodeReport(report), () => because("The report could not be written"))
        const answer = yield* post(endpoint + FEEDBACK_ROUTE, text)
        return yield* Effect.mapError(decodeFiled(answer), () =>
          because("The proxy answered with something unexpected"),
        )
      }),
    })

  /**
   * Has the same shape as the real layer but fails each report, so callers need no case of their
   * own for it.
   */
  static readonly disabled = Layer.succeed(Feedback, {
    send: () => Effect.fail(because("Feedback is disabled in this build.")),
  })
}
