import { register } from "./registry.ts"

interface PartitionFrame extends HTMLElement {
  readonly partition: string
  readonly clearData: (since: { since: number }, kinds: { cache: boolean }) => Promise<void>
}

/** The protocol's own command empties the caches of all partitions. */
const clearCache = async ({ partition }: { partition: string }): Promise<void> => {
  const frames = [...document.querySelectorAll<PartitionFrame>("controlledframe")]
  const frame = frames.find((candidate) => candidate.partition === partition)
  if (frame === undefined) throw new Error("No frame of this partition is open")
  await frame.clearData({ since: 0 }, { cache: true })
}

export const functions = register({ "sessions.clearCache": clearCache })
