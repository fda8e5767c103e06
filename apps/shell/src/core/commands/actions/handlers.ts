import type { Page } from "@ferrune/engine"
import type { ActionId } from "@ferrune/protocol"

/** Where an action came from, for usage events. */
export type ActionSource = "Menu" | "Ui"

/**
 * What an action does in the main window. `page` is the shown tab's, unless that sleeps; `reopenable` tells whether the
 * tabs that it closes can be reopened.
 */
export type Handler = (page: Page | undefined, reopenable: boolean) => void

export type Handlers = Readonly<Record<ActionId, Handler>>

export const onPage =
  (act: (page: Page) => void): Handler =>
  (page) => {
    if (page) act(page)
  }
