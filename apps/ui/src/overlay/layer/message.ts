/*
 * Names the messages that layers share and tells them apart from a layer's own by their tag.
 */
import type { BrowserState } from "@ferrune/protocol"

/** What every layer hears besides its own messages. */
export type LifecycleMessage =
  | { readonly _tag: "ChangedBrowserState"; readonly state: BrowserState; readonly at: number }
  | { readonly _tag: "PressedOutside" }
  | { readonly _tag: "PressedEscape" }
  | { readonly _tag: "ClickedClose" }
  | { readonly _tag: "CompletedWaitForExit" }

/**
 * The Record type makes a new lifecycle tag fail to compile until it is listed here.
 */
const TAGS: Readonly<Record<LifecycleMessage["_tag"], true>> = {
  ChangedBrowserState: true,
  PressedOutside: true,
  PressedEscape: true,
  ClickedClose: true,
  CompletedWaitForExit: true,
}

export type Tagged = { readonly _tag: string }

export const isLifecycleMessage = (message: Tagged): message is LifecycleMessage => message._tag in TAGS
