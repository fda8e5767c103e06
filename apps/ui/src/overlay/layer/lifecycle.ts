/*
 * Gives layers the life they share and passes other messages on to the layer's own update. Two
 * states carry it: browser is the newest one, and leaving is the last one that showed the layer,
 * kept while its exit plays. A null leaving means that no exit is under way.
 */
import type { BrowserState } from "@ferrune/protocol"
import { sendCloseOverlay, sendFinishedOverlayExit, waitForExitThen } from "../../bridge/index.ts"
import type { LayerBehaviour, LayerModel, LayerNext, LayerState } from "./behaviour.ts"
import { isLifecycleMessage, type LifecycleMessage, type Tagged } from "./message.ts"

type Shows = Pick<LayerBehaviour<object, Tagged>, "shows">

export const isShown = ({ shows }: Shows, { browser }: LayerState): boolean =>
  browser !== null && shows(browser) !== null

/** What every layer does when it opens, follows the browser, is asked to close, and leaves. */
export const lifecycle = <Own extends object, Message extends Tagged>(layer: LayerBehaviour<Own, Message>) => {
  type Model = LayerModel<Own>
  type Step = LayerNext<Own, Message>

  const open = (model: Model, browser: BrowserState): Step => {
    const [own, commands] = layer.opened?.(browser, model) ?? [layer.initial]
    return [{ ...model, ...own, browser, leaving: null }, commands]
  }

  const rest = (model: Model, state: BrowserState, showed: boolean): Step => {
    // While an exit plays, later states must not replace the picture it draws, so only the state
    // that hides the layer sets it anew.
    const stays = showed ? model.browser : model.leaving
    const leaving = layer.givesWayTo?.(state) === true ? null : stays
    const next = { ...model, ...layer.remembers?.(model, state), browser: state, leaving }
    // Only the state that hides the layer runs closed and starts the wait; later ones would start
    // it again.
    if (!showed) return [next]
    const wait = waitForExitThen(layer.exitMillis, { _tag: "CompletedWaitForExit" } as const)
    return [next, [...(layer.closed?.(model) ?? []), ...(leaving === null ? [] : [wait])]]
  }

  const changed = (before: Model, state: BrowserState, at: number): Step => {
    const model = { ...before, at }
    const showed = before.browser === null ? null : layer.shows(before.browser)
    const shows = layer.shows(state)
    if (shows === null) return rest(model, state, showed !== null)
    // If shows goes from 1 to 2, the layer opens anew; if it stays 1, the layer only follows.
    if (shows !== showed || before.browser === null) return open(model, state)
    const next = { ...model, browser: state, leaving: null }
    return layer.followed?.(next, before.browser) ?? [next]
  }

  // Opened again or ended by a press, the exit has nothing left to report when its wait ends.
  const finish = (model: Model): Step => {
    if (model.leaving === null) return [model]
    const reports = layer.reportsExit?.(model.leaving) ?? true
    // A layer with remembers settled its fields when it was hidden; the others keep theirs during
    // the exit and lose them here.
    const own = layer.remembers === undefined ? layer.initial : {}
    return [{ ...model, ...own, leaving: null }, reports ? [sendFinishedOverlayExit] : []]
  }

  // Once hidden, the layer asks for nothing, so a late click on its close button can't close what
  // came after it.
  const askToClose = ({ browser }: Model): Step[1] =>
    browser === null || layer.shows(browser) === null ? [] : [layer.askToClose?.(browser) ?? sendCloseOverlay]

  const follow = (model: Model, message: LifecycleMessage): Step => {
    switch (message._tag) {
      case "ChangedBrowserState":
        return changed(model, message.state, message.at)
      case "PressedOutside":
        // Pressed during the exit, the layer goes at once instead of waiting for the timer.
        return isShown(layer, model) ? [model, askToClose(model)] : finish(model)
      case "PressedEscape":
      case "ClickedClose":
        return [model, askToClose(model)]
      case "CompletedWaitForExit":
        return finish(model)
      default:
        return message satisfies never
    }
  }

  return (model: Model, message: Message | LifecycleMessage): Step =>
    isLifecycleMessage(message) ? follow(model, message) : layer.update(model, message)
}
