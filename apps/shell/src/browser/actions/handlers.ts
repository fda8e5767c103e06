import type { Page } from "@ferrune/engine"
import type { ActionId, ComingAction } from "@ferrune/protocol"

/**
 * What an action does in the main window. `page` is the shown tab's, unless that sleeps; `reopenable` tells whether the
 * tabs that it closes can be reopened.
 */
export type Handler = (page: Page | undefined, reopenable: boolean) => void

/** No action can be offered before it has a handler. */
export type Handlers = Readonly<
  Record<Exclude<ActionId, ComingAction>, Handler> & Partial<Record<ComingAction, Handler>>
>

export const onPage =
  (act: (page: Page) => void): Handler =>
  (page) => {
    if (page) act(page)
  }
