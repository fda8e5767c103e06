/*
 * Describes the requests that control syncing, the status it reports and the rule for its
 * passphrase.
 */
import { Schema } from "effect"

export const MAX_PASSPHRASE_LENGTH = 1024

export const SyncPassphrase = Schema.String.check(Schema.isMinLength(12), Schema.isMaxLength(MAX_PASSPHRASE_LENGTH))
export type SyncPassphrase = typeof SyncPassphrase.Type

/**
 * usablePassphrase applies this to the text as typed and trimmed: 11 characters and a space fail
 * once trimmed, and 1024 and a space are too long as typed.
 */
const isPassphrase = Schema.is(SyncPassphrase)

/** The spaces around it don't count toward its least length. */
export const usablePassphrase = (text: string): boolean => isPassphrase(text) && isPassphrase(text.trim())

export const SyncRequest = Schema.TaggedUnion({
  Create: { passphrase: SyncPassphrase, dropbox: Schema.optionalKey(Schema.Boolean) },
  Join: { passphrase: SyncPassphrase, dropbox: Schema.optionalKey(Schema.Boolean) },
  Now: {},
  Disconnect: {},
})
export type SyncRequest = typeof SyncRequest.Type

/**
 * A null `lastSync` is the value for no sync yet, and a null `problem` for none to report.
 */
export const SyncStatus = Schema.Struct({
  connected: Schema.Boolean,
  dropbox: Schema.optionalKey(Schema.Literals(["Create", "Join"])),
  busy: Schema.Boolean,
  lastSync: Schema.NullOr(Schema.Finite),
  problem: Schema.NullOr(Schema.String),
})
export type SyncStatus = typeof SyncStatus.Type
