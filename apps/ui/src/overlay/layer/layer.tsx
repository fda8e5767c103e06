import { component, onDocument, type Send, type Subscription } from "@ferrune/interface/runtime"
import { currentTheme, type StyleRecord, themeVariables } from "@ferrune/interface/theme"
import type { BrowserState } from "@ferrune/protocol"
import type { ComponentChildren, ComponentType } from "preact"
import { browserStates } from "../../bridge/index.ts"
import type { LayerBehaviour, LayerModel, LayerNext } from "./behaviour.ts"
import { isShown, lifecycle } from "./lifecycle.ts"
import type { LifecycleMessage, Tagged } from "./message.ts"

export type LayerProps<Own, Message> = {
  readonly model: LayerModel<Own>
  /** The state to draw: the browser's own, or the last one with this layer while it leaves. */
  readonly shown: BrowserState
  /** False while it leaves: it is seen then, but can't be used. */
  readonly open: boolean
  readonly send: Send<Message | LifecycleMessage>
}

type LayerDefinition<Own extends object, Message extends Tagged> = LayerBehaviour<Own, Message> & {
  readonly name: string
  readonly class?: string
  readonly style?: (shown: BrowserState) => StyleRecord
  /** Whether a press beside it closes it; nothing behind it can be used then. Yes unless this says no. */
  readonly backdrop?: boolean
  /** Whether Escape closes it wherever the focus is. Yes unless this says no. */
  readonly closesOnEscape?: boolean
  /** What it listens to even while closed. */
  readonly sources?: ReadonlyArray<Subscription<Message>>
  readonly view: (props: LayerProps<Own, Message>) => ComponentChildren
}

/** One layer of the overlay document. */
export type Layer<Own = {}, Message = never> = {
  readonly name: string
  readonly Placed: ComponentType
  readonly initial: LayerModel<Own>
  readonly shows: (state: BrowserState) => string | number | null
  update(model: LayerModel<Own>, message: Message | LifecycleMessage): LayerNext<Own, unknown>
}

// A field that acts on Escape prevents its default, so that one press takes one step.
const escapes = onDocument("keydown", (event): LifecycleMessage | undefined =>
  event.key === "Escape" && !event.defaultPrevented && !event.isComposing ? { _tag: "PressedEscape" } : undefined,
)
const states = browserStates((state): LifecycleMessage => ({ _tag: "ChangedBrowserState", state, at: Date.now() }))

const classOf = (layer: Pick<LayerDefinition<{}, Tagged>, "class">, open: boolean, leaving: boolean): string =>
  ["layer theme", layer.class, open && "open", leaving && "leaving"].filter(Boolean).join(" ")

const drawLayer = <Own extends object, Message extends Tagged>(
  layer: LayerDefinition<Own, Message>,
  model: LayerModel<Own>,
  send: Send<Message | LifecycleMessage>,
) => {
  const open = isShown(layer, model)
  const shown = open ? model.browser : model.leaving
  if (shown === null) return null
  const style = { ...themeVariables(currentTheme(shown).backdrop), ...layer.style?.(shown) }
  return (
    <div class={classOf(layer, open, model.leaving !== null)} style={style}>
      {layer.backdrop === false ? null : <div class="outside" onPointerDown={() => send({ _tag: "PressedOutside" })} />}
      {layer.view({ model, shown, open, send })}
    </div>
  )
}

/** Makes a layer. It is drawn once `layers.ts` lists it. */
export const defineLayer = <Own extends object, Message extends Tagged = never>(
  layer: LayerDefinition<Own, Message>,
): Layer<Own, Message> => {
  type Heard = Message | LifecycleMessage
  const initial: LayerModel<Own> = { ...layer.initial, browser: null, leaving: null, at: 0 }
  const update = lifecycle(layer)
  const whileShown = (model: LayerModel<Own>): ReadonlyArray<Subscription<Heard>> => [
    ...(layer.subscriptions?.(model) ?? []),
    ...(layer.closesOnEscape === false ? [] : [escapes]),
  ]
  const Placed = component<{}, LayerModel<Own>, Heard>({
    name: layer.name,
    init: () => [initial],
    update,
    subscriptions: (model) => [states, ...(layer.sources ?? []), ...(isShown(layer, model) ? whileShown(model) : [])],
    view: (model, send) => drawLayer(layer, model, send),
  })
  return { name: layer.name, shows: layer.shows, Placed, initial, update }
}
