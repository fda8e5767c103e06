import type { Handlers } from "./handlers.ts"

const nothing = () => {}

/**
 * Commands for imports, boosts, mods, live folders, feedback, usage reports and haptics. The browser has none of them yet,
 * and its interface offers none.
 */
export const comingCommands = {
  SubmitFeedback: nothing,
  CreateBoost: nothing,
  ChangeBoost: nothing,
  DeleteBoost: nothing,
  ZapElements: nothing,
  PlayHaptic: nothing,
  OpenArcImport: nothing,
  ImportFromArc: nothing,
  OpenChromiumImport: nothing,
  ImportFromChromium: nothing,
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
