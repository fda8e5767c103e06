import { Schema } from "effect"

export const SyncPassphrase = Schema.String.check(Schema.isMinLength(12), Schema.isMaxLength(1024))
export type SyncPassphrase = typeof SyncPassphrase.Type

export const SyncRequest = Schema.TaggedUnion({
  Create: { passphrase: SyncPassphrase, dropbox: Schema.optionalKey(Schema.Boolean) },
  Join: { passphrase: SyncPassphrase, dropbox: Schema.optionalKey(Schema.Boolean) },
  Now: {},
  Disconnect: {},
})
export type SyncRequest = typeof SyncRequest.Type

export const SyncStatus = Schema.Struct({
  connected: Schema.Boolean,
  dropbox: Schema.optionalKey(Schema.Literals(["Create", "Join"])),
  busy: Schema.Boolean,
  lastSync: Schema.NullOr(Schema.Finite),
  problem: Schema.NullOr(Schema.String),
})
export type SyncStatus = typeof SyncStatus.Type
