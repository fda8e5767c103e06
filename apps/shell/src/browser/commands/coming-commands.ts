import type { Handlers } from "./handlers.ts"

const nothing = () => {}

/**
 * These name what cannot exist yet: usage reports. Like any command that names something unknown they have no effect.
 */
export const comingCommands = {
  SetUsageSharing: nothing,
} satisfies Partial<Handlers>
