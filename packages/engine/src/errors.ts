import { Schema } from "effect"

/** The view failed to come into being, or was closed before it was ready. */
export class ViewFailed extends Schema.TaggedError<ViewFailed>()("ViewFailed", { cause: Schema.Defect() }) {}

/** A script threw, its frame is gone, or the engine failed to run it. */
export class ScriptFailed extends Schema.TaggedError<ScriptFailed>()("ScriptFailed", { cause: Schema.Defect() }) {}

export class CaptureFailed extends Schema.TaggedError<CaptureFailed>()("CaptureFailed", { cause: Schema.Defect() }) {}

export class DevToolsFailed extends Schema.TaggedError<DevToolsFailed>()("DevToolsFailed", {
  method: Schema.String,
  message: Schema.String,
}) {}

export class SessionFailed extends Schema.TaggedError<SessionFailed>()("SessionFailed", { cause: Schema.Defect() }) {}

export class ExtensionInstallFailed extends Schema.TaggedError<ExtensionInstallFailed>()("ExtensionInstallFailed", {
  id: Schema.String,
  cause: Schema.Defect(),
}) {}

export class DesktopFailed extends Schema.TaggedError<DesktopFailed>()("DesktopFailed", { cause: Schema.Defect() }) {}
