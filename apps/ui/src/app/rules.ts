import type { Next, Send } from "@ferrune/interface/runtime"
import type { Message } from "./message.ts"
import type { Model } from "./model.ts"

type Tagged = { readonly _tag: string }

/** What each message of one region does; a message without its rule doesn't compile. */
export type Rules<Own extends Tagged> = {
  readonly [Tag in Own["_tag"]]: (model: Model, message: Extract<Own, { readonly _tag: Tag }>) => Next<Model, Message>
}

/** What a view gets whose gestures all leave as commands. */
export type ModelProps = { readonly model: Model }

/** What the view of a region gets. */
export type RegionProps = ModelProps & { readonly send: Send<Message> }
