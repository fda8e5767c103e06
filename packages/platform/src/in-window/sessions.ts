/*
 * Clears the chosen kinds of data of one partition, from a given time on. The frame element itself
 * offers this, so the work goes through an open frame of that partition.
 */
import type { TimedKinds } from "../shared/host-requests.ts"
import { register } from "./registry.ts"

interface PartitionFrame extends HTMLElement {
  readonly partition: string
  readonly clearData: (since: { since: number }, kinds: TimedKinds) => Promise<void>
}

interface Clearing {
  readonly partition: string
  readonly kinds: TimedKinds
  readonly since: number
}

/** The protocol's own commands empty the caches of all partitions, and know of no time. */
const clear = async ({ partition, kinds, since }: Clearing): Promise<void> => {
  const frames = [...document.querySelectorAll<PartitionFrame>("controlledframe")]
  const frame = frames.find((candidate) => candidate.partition === partition)
  // Without a frame nothing can be cleared, and the caller has to learn that.
  if (frame === undefined) throw new Error("No frame of this partition is open")
  await frame.clearData({ since }, kinds)
}

export const functions = register({ "sessions.clear": clear })
