/*
 * Defines what a feedback report may hold and the limits it has to keep. The small helpers build
 * bounded strings and counts, so a value that is too long fails the check and isn't cut.
 */
import { Schema } from "effect"

export const MAX_FEEDBACK_TITLE = 200
export const MAX_FEEDBACK_DETAILS = 20_000
/**
 * Counts characters of the string that holds the screenshot, 3,145,728 of them, and not bytes of
 * the picture.
 */
export const MAX_FEEDBACK_SCREENSHOT = 3 * 1024 * 1024

const text = (max: number) => Schema.String.check(Schema.isMaxLength(max))
const Count = Schema.Int.check(Schema.isGreaterThanOrEqualTo(0))

export const FeedbackKind = Schema.Literals(["Bug", "Idea"])
export type FeedbackKind = typeof FeedbackKind.Type

export const FeedbackDiagnostics = Schema.Struct({
  version: text(32),
  platform: text(32),
  arch: text(16),
  osVersion: text(64),
  shellRuntime: text(32),
  chromium: text(32),
  extensions: Count,
  profiles: Count,
})
export type FeedbackDiagnostics = typeof FeedbackDiagnostics.Type

/**
 * Only the title must not be empty; null stands for diagnostics or a screenshot left out.
 */
export const FeedbackReport = Schema.Struct({
  kind: FeedbackKind,
  title: Schema.String.check(Schema.isMinLength(1), Schema.isMaxLength(MAX_FEEDBACK_TITLE)),
  details: text(MAX_FEEDBACK_DETAILS),
  diagnostics: Schema.NullOr(FeedbackDiagnostics),
  screenshot: Schema.NullOr(text(MAX_FEEDBACK_SCREENSHOT)),
})
export type FeedbackReport = typeof FeedbackReport.Type

export const FeedbackFiled = Schema.Struct({ url: Schema.String })
export type FeedbackFiled = typeof FeedbackFiled.Type
