/*
 * Joins the messages of the app's parts into one union, told apart by `_tag`, so a tag must be
 * unique across all of them. `ChangedBrowserState` brings a whole state, not a difference.
 */
import type { BrowserState } from "@ferrune/protocol"
import type { AddressBarMessage } from "./address-bar/message.ts"
import type { DragMessage } from "./drag/message.ts"
import type { PagesMessage } from "./pages/message.ts"
import type { SidebarMessage } from "./sidebar/message.ts"
import type { TabsMessage } from "./tabs/message.ts"

export type ChangedBrowserState = { readonly _tag: "ChangedBrowserState"; readonly state: BrowserState }

export type Message =
  ChangedBrowserState | AddressBarMessage | DragMessage | PagesMessage | SidebarMessage | TabsMessage
