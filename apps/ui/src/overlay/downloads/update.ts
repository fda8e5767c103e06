/*
 * Decides what the downloads layer does with a message. Most cases leave the model alone and send
 * a command to the browser, which owns the list and the overlay. Only `hovered` is kept here:
 * leaving the card clears it and starts a wait, and when that ends the small card closes unless
 * the pointer is back.
 */
import type { BrowserState, Overlay } from "@ferrune/protocol"
import { sendCloseOverlay, sendCommand, wait } from "../../bridge/index.ts"
import type { LayerModel, LayerNext } from "../layer/index.ts"
import type { DownloadsMessage, Own } from "./message.ts"

/**
 * The time the pointer has to cross from the bucket to the card without closing it.
 */
const PEEK_CLOSE_WAIT_MS = 220

const WaitToClose = wait("downloads/WaitToClose")
const closeLater = WaitToClose({ millis: PEEK_CLOSE_WAIT_MS }, () => ({ _tag: "CompletedWaitToClose" }) as const)

export const openedDownloads = (state: BrowserState | null): Extract<Overlay, { readonly _tag: "Downloads" }> | null =>
  state?.overlay?._tag === "Downloads" ? state.overlay : null

/**
 * Hands the current anchor on, since the bucket's copy is drawn only where there is one.
 */
const showAll = ({ browser }: LayerModel<Own>) =>
  sendCommand({ _tag: "OpenDownloads", anchor: openedDownloads(browser)?.anchor ?? null, expanded: true })

export const update = (model: LayerModel<Own>, message: DownloadsMessage): LayerNext<Own, DownloadsMessage> => {
  switch (message._tag) {
    case "EnteredCard":
      return [{ ...model, hovered: true }]
    case "LeftCard":
      return [{ ...model, hovered: false }, [closeLater]]
    case "CompletedWaitToClose": {
      // Compares with `false` because a missing overlay gives `undefined`: a wait that outlives
      // the downloads overlay must not close whatever is open by then.
      const isPeek = openedDownloads(model.browser)?.expanded === false
      return [model, isPeek && !model.hovered ? [sendCloseOverlay] : []]
    }
    case "ClickedBucket":
    case "ClickedShowAll":
      return [model, [showAll(model)]]
    case "ClickedOpenFolder":
      return [model, [sendCommand({ _tag: "OpenDownloadsFolder" })]]
    case "ClickedDownload": {
      // A download that is no longer in the list counts as not complete, so its folder is asked
      // for instead of the file.
      const clicked = model.browser?.downloads.find(({ id }) => id === message.id)
      const _tag = clicked?.state === "Completed" ? "OpenDownload" : "RevealDownload"
      return [model, [sendCommand({ _tag, id: message.id })]]
    }
    case "ClickedReveal":
      return [model, [sendCommand({ _tag: "RevealDownload", id: message.id }), sendCloseOverlay]]
    case "ClickedCancel":
      return [model, [sendCommand({ _tag: "CancelDownload", id: message.id })]]
    case "ClickedRetry":
      return [model, [sendCommand({ _tag: "RetryDownload", id: message.id })]]
    case "DraggedDownload":
      return [model, [sendCommand({ _tag: "DragDownload", id: message.id })]]
    case "BeganDrag":
      // The file may be meant for the page beneath.
      return [model, [sendCloseOverlay]]
    case "RightClickedDownload":
      return [model, [sendCommand({ _tag: "ShowDownloadMenu", id: message.id })]]
    default:
      return message satisfies never
  }
}
