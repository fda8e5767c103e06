import type { Handlers } from "./handlers.ts"

const nothing = () => {}

/**
 * These name what cannot exist yet: side panels, live folders and usage reports. Like any command that names
 * something unknown they have no effect.
 */
export const comingCommands = {
  CloseSidePanel: nothing,
  ToggleLiveFolderCollapsed: nothing,
  OpenLiveFolderItem: nothing,
  ConnectLiveFolder: nothing,
  ShowLiveFolderMenu: nothing,
  SetUsageSharing: nothing,
} satisfies Partial<Handlers>
