/*
 * Clicks on a mod's section as plain data. Each carries the profile besides the mod's id, as the
 * commands for mods need both.
 */
import type { ProfileId } from "@ferrune/protocol"

type OfMod = { readonly profile: ProfileId; readonly id: string }

export type ModsMessage =
  | ({ readonly _tag: "ClickedModRefresh" } & OfMod)
  | ({ readonly _tag: "ClickedModLink"; readonly url: string } & OfMod)
  | ({ readonly _tag: "ClickedModProvider"; readonly action: "Install" | "Open" } & OfMod)
  | ({ readonly _tag: "ClickedModCommand"; readonly command: string } & OfMod)
