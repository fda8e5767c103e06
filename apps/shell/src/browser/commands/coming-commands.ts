import type { Handlers } from "./handlers.ts"

const nothing = () => {}

/**
 * These name what cannot exist yet: side panels, mods, live folders and usage reports. Like any command that names
 * something unknown they have no effect.
 */
export const comingCommands = {
  CloseSidePanel: nothing,
  SaveMod: nothing,
  OpenModCommand: nothing,
  BackModCommand: nothing,
  SetModState: nothing,
  SetModSurface: nothing,
  SetModEnabled: nothing,
  RemoveMod: nothing,
  UseModProvider: nothing,
  RefreshMod: nothing,
  OpenModLink: nothing,
  ToggleLiveFolderCollapsed: nothing,
  OpenLiveFolderItem: nothing,
  ConnectLiveFolder: nothing,
  ShowLiveFolderMenu: nothing,
  SetUsageSharing: nothing,
} satisfies Partial<Handlers>
