import type { Handlers } from "./handlers.ts"

const nothing = () => {}

/**
 * These name what cannot exist yet: side panels and usage reports. Like any command that names
 * something unknown they have no effect.
 */
export const comingCommands = {
  CloseSidePanel: nothing,
  SetUsageSharing: nothing,
} satisfies Partial<Handlers>
