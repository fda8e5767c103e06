/*
 * Translates each click on a live folder into one command and hands the model back as it was,
 * since folding and items are part of the shell's state.
 */
import { sendCommand } from "../../bridge/index.ts"
import { wholePoint } from "../point.ts"
import type { Rules } from "../rules.ts"
import type { LiveFoldersMessage } from "./message.ts"

export const liveFoldersRules: Rules<LiveFoldersMessage> = {
  ClickedLiveFolderHeader: (model, { id }) => [model, [sendCommand({ _tag: "ToggleLiveFolderCollapsed", id })]],
  ClickedLiveFolderKey: (model, { id }) => [model, [sendCommand({ _tag: "ConnectLiveFolder", id })]],
  ClickedLiveFolderItem: (model, { id, url }) => [model, [sendCommand({ _tag: "OpenLiveFolderItem", id, url })]],
  // At run time `at` holds the message's `_tag` besides the point. It is spread last, so
  // `wholePoint` must return the coordinates alone.
  RightClickedLiveFolder: (model, { id, ...at }) => [
    model,
    [sendCommand({ _tag: "ShowLiveFolderMenu", id, ...wholePoint(at) })],
  ],
}
