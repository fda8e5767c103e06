/*
 * Passes each profile message on as a command or action and leaves the model unchanged, since the
 * outcome comes back with the browser's state; pointer positions go through wholePoint first.
 */
import { sendAction, sendCommand } from "../../bridge/index.ts"
import { wholePoint } from "../point.ts"
import type { Rules } from "../rules.ts"
import type { ProfilesMessage } from "./message.ts"

export const profilesRules: Rules<ProfilesMessage> = {
  ClickedProfileName: (model, { id, ...at }) => [model, [sendCommand({ _tag: "EditProfile", id, ...wholePoint(at) })]],
  RightClickedProfile: (model, { id, ...at }) => [
    model,
    [sendCommand({ _tag: "ShowProfileMenu", id, ...wholePoint(at) })],
  ],
  SwipedToProfile: (model, { id }) => [model, [sendCommand({ _tag: "SelectProfile", id })]],
  ClickedSpace: (model) => [model, [sendAction("EditTheme")]],
}
