/*
 * Maps each status message to the unchanged model and a single command for the bridge. No rule
 * guesses the outcome in the model.
 */
import { sendAction, sendCommand } from "../../bridge/index.ts"
import type { Rules } from "../rules.ts"
import type { StatusMessage } from "./message.ts"

/**
 * Play and pause are separate messages, so a rule needn't look up whether the tab plays:
 * `ClickedMediaPause` with an id becomes `ControlMedia` with that id and the action `Pause`.
 */
export const statusRules: Rules<StatusMessage> = {
  ClickedRestartToUpdate: (model) => [model, [sendAction("RestartToUpdate")]],
  ClickedStopAgents: (model) => [model, [sendCommand({ _tag: "StopAgents" })]],
  ClickedMediaPlayer: (model, { id }) => [model, [sendCommand({ _tag: "SelectTab", id })]],
  ClickedMediaPlay: (model, { id }) => [model, [sendCommand({ _tag: "ControlMedia", id, action: "Play" })]],
  ClickedMediaPause: (model, { id }) => [model, [sendCommand({ _tag: "ControlMedia", id, action: "Pause" })]],
  ClickedMediaPrevious: (model, { id }) => [
    model,
    [sendCommand({ _tag: "ControlMedia", id, action: "PreviousTrack" })],
  ],
  ClickedMediaNext: (model, { id }) => [model, [sendCommand({ _tag: "ControlMedia", id, action: "NextTrack" })]],
  ClickedMediaSound: (model, { id }) => [model, [sendCommand({ _tag: "ToggleTabMuted", id })]],
  ClickedMediaClose: (model, { id }) => [model, [sendCommand({ _tag: "DismissMedia", id })]],
}
