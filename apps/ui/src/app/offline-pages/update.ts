/*
 * Works out the next state of the offline pages for each message, without touching the page
 * itself: the one effect, focusing the frame, is returned beside the model. Choosing, switching
 * and reloading all go through load, which raises the load number and sets the status back to
 * Opening.
 */
import { focusElement, type Next } from "@ferrune/interface/runtime"
import type { QuarnPilotId } from "@ferrune/protocol"
import type { Message } from "./message.ts"
import type { Model, OpenPage } from "./model.ts"

export const FRAME = "OfflinePages.frame"

const load = (page: OpenPage, id: QuarnPilotId): Model => ({
  page: { ...page, id, load: page.load + 1, status: "Opening" },
})

const heard = (page: OpenPage, signal: "quarn-ready" | "quarn-close"): Next<Model, Message> => {
  if (signal === "quarn-close") return [{ page: null }]
  // The keys are for the page from now on, unless the user is at work in it already.
  return page.status === "Ready" ? [{ page }] : [{ page: { ...page, status: "Ready" } }, [focusElement(FRAME)]]
}

export const update = (model: Model, message: Message): Next<Model, Message> => {
  const { page } = model
  // Comes before the null check because it is the message that opens a closed dialog. The count
  // goes on from an open page, so choosing at load 1 gives load 2, while the width starts afresh.
  if (message._tag === "ChosePage")
    return [load({ id: message.id, load: page?.load ?? 0, status: "Opening", narrow: false }, message.id)]
  if (page === null) return [model]
  switch (message._tag) {
    case "ClickedTab":
      return [message.id === page.id ? model : load(page, message.id)]
    case "ClickedReload":
      return [load(page, page.id)]
    case "ClickedWidth":
      return [{ page: { ...page, narrow: !page.narrow } }]
    case "HeardPage":
      return heard(page, message.signal)
    // Not final: a quarn-ready that comes later still turns Failed into Ready in heard.
    case "WaitedInVain":
      return [{ page: { ...page, status: "Failed" } }]
    case "AskedToClose":
      return [{ page: null }]
    default:
      return message satisfies never
  }
}
