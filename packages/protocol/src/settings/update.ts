/*
 * Describes how far an update of the app is, with the details that belong to each state.
 */
import { Schema } from "effect"

export const UpdateStatus = Schema.TaggedUnion({
  Idle: {},
  Checking: {},
  Downloading: {},
  UpToDate: {},
  Ready: { version: Schema.String },
  Failed: { message: Schema.String },
})
export type UpdateStatus = typeof UpdateStatus.Type

export const UpdateState = Schema.Struct({ version: Schema.String, status: UpdateStatus, manual: Schema.Boolean })
export type UpdateState = typeof UpdateState.Type

/**
 * "Ready" doesn't count as busy, as the download is over by then.
 */
export const updateBusy = (status: UpdateStatus): boolean => status._tag === "Checking" || status._tag === "Downloading"
