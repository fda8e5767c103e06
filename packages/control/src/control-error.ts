import { Schema } from "effect"

export const ControlErrorReason = Schema.Literals([
  "NoSuchTab",
  "StaleRef",
  "NotActionable",
  "Timeout",
  "Denied",
  "NoDialog",
  "DialogOpen",
  "PageError",
  "NotAvailable",
  "InvalidRef",
  "Invalid",
])
export type ControlErrorReason = typeof ControlErrorReason.Type

/** The one failure of every request. Its message tells the agent what to do, where there is something to do. */
export class ControlError extends Schema.TaggedError<ControlError>()("ControlError", {
  reason: ControlErrorReason,
  message: Schema.String,
}) {}

export const fail = (reason: ControlErrorReason, message: string): ControlError => new ControlError({ reason, message })
