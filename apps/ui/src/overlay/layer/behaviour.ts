import type { Command, Next, Subscription } from "@ferrune/interface/runtime"
import type { BrowserState } from "@ferrune/protocol"
import type { LifecycleMessage, Tagged } from "./message.ts"

/** What every layer knows, besides its own transient fields. */
export type LayerState = {
  readonly browser: BrowserState | null
  /** The state that is still drawn while the exit plays. */
  readonly leaving: BrowserState | null
  /** When `browser` arrived, in milliseconds. */
  readonly at: number
}
export type LayerModel<Own> = Own & LayerState

export type LayerNext<Own, Message> = Next<LayerModel<Own>, Message | LifecycleMessage>

export type LayerBehaviour<Own extends object, Message extends Tagged> = {
  /** What the state has this layer show, null when it has nothing for it. Another value opens the layer anew. */
  readonly shows: (state: BrowserState) => string | number | null
  readonly exitMillis: number
  /** Whether it vanishes at once, also amid its exit, since something else takes its room. */
  readonly givesWayTo?: (state: BrowserState) => boolean
  /** How it asks to be closed; with `CloseOverlay` unless this says otherwise. */
  readonly askToClose?: (shown: BrowserState) => Command<never>
  /** Whether the main process waits for the end of this exit; it does unless this says no. */
  readonly reportsExit?: (leaving: BrowserState) => boolean
  /** The transient fields of a layer that the user hasn't touched. */
  readonly initial: Own
  /** What it opens with: its transient fields and the commands to run, such as focusing a field. */
  readonly opened?: (
    state: BrowserState,
    before: LayerModel<Own>,
  ) => readonly [own: Own, commands?: ReadonlyArray<Command<Message>>]
  /**
   * What it still remembers in a state that doesn't show it; `before` holds the state until then. Without this it
   * remembers everything while it leaves and nothing afterwards.
   */
  readonly remembers?: (before: LayerModel<Own>, state: BrowserState) => Own
  /** What it still has to send when the state no longer shows it. */
  readonly closed?: (before: LayerModel<Own>) => ReadonlyArray<Command<Message>>
  /** Follows a new state while it is shown. */
  readonly followed?: (model: LayerModel<Own>, before: BrowserState) => LayerNext<Own, Message>
  /** Its own messages. Lifecycle messages never come here. */
  readonly update: (model: LayerModel<Own>, message: Message) => LayerNext<Own, Message>
  /** Run only while it is shown. */
  readonly subscriptions?: (model: LayerModel<Own>) => ReadonlyArray<Subscription<Message>>
}
