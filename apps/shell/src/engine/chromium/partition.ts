/*
 * Turns a profile and its kind of storage into a partition name: "Memory" gives the bare name,
 * anything else the one prefixed with "persist:".
 */
import type { SessionOptions } from "@ferrune/engine"
import { DEFAULT_PROFILE_ID, type ProfileId } from "@ferrune/protocol"

/** Kept on the disk. */
const profilePartition = (id: ProfileId): string => (id === DEFAULT_PROFILE_ID ? "persist:vesk" : `persist:vesk-${id}`)

/** Only in memory. */
const privatePartition = (id: ProfileId): string => `vesk-${id}`

export const partitionOf = ({ profile, storage }: Pick<SessionOptions, "profile" | "storage">): string =>
  storage === "Memory" ? privatePartition(profile) : profilePartition(profile)
