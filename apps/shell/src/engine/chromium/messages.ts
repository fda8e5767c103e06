import type { UiMessage } from "@ferrune/engine"
import { Emitter } from "@ferrune/platform"

/** What every document and page of the run says, by channel. What makes a page's record passes on its messages. */
export const messages = new Emitter<Record<string, UiMessage>>()
