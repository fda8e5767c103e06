import type { BrowserState } from "@ferrune/protocol"
import type { Layer, LayerModel, LifecycleMessage } from "./index.ts"

export const changed = (state: BrowserState): LifecycleMessage => ({ _tag: "ChangedBrowserState", state, at: 0 })

/** The model of a layer that has heard these messages. */
export const after = <Own, Message>(
  layer: Layer<Own, Message>,
  ...messages: ReadonlyArray<Message | LifecycleMessage>
): LayerModel<Own> => messages.reduce((model, message) => layer.update(model, message)[0], layer.initial)

/** The commands that a message leads to. */
export const ran = <Own, Message>(
  layer: Layer<Own, Message>,
  model: LayerModel<Own>,
  message: Message | LifecycleMessage,
) => layer.update(model, message)[1] ?? []
