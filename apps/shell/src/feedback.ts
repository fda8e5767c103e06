import type { FeedbackFiled, FeedbackReport } from "@ferrune/protocol"
import { Context, Effect, Layer, Schema } from "effect"

export class FeedbackNotSent extends Schema.TaggedError<FeedbackNotSent>()("FeedbackNotSent", {
  message: Schema.String,
}) {}

export class Feedback extends Context.Service<
  Feedback,
  { readonly send: (report: FeedbackReport) => Effect.Effect<FeedbackFiled, FeedbackNotSent> }
>()("vesk/Feedback") {
  static readonly disabled = Layer.succeed(Feedback, {
    send: () => Effect.fail(new FeedbackNotSent({ message: "Feedback is disabled in this build." })),
  })
}
