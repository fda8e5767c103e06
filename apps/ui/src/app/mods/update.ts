/*
 * Translates each click on a mod into one command for the shell and returns the model untouched.
 * Profile and id are passed on as they came; a mod's command is sent with `detach` off.
 */
import { sendCommand } from "../../bridge/index.ts"
import type { Rules } from "../rules.ts"
import type { ModsMessage } from "./message.ts"

export const modsRules: Rules<ModsMessage> = {
  ClickedModRefresh: (model, { profile, id }) => [model, [sendCommand({ _tag: "RefreshMod", profile, id })]],
  ClickedModLink: (model, { profile, id, url }) => [model, [sendCommand({ _tag: "OpenModLink", profile, id, url })]],
  ClickedModProvider: (model, { profile, id, action }) => [
    model,
    [sendCommand({ _tag: "UseModProvider", profile, id, action })],
  ],
  ClickedModCommand: (model, { profile, id, command }) => [
    model,
    [sendCommand({ _tag: "OpenModCommand", profile, id, command, detach: false })],
  ],
}
