import type * as Rpc from "effect/rpc/Rpc"
import * as RpcGroup from "effect/rpc/RpcGroup"
import { SITE_REQUESTS, TAB_REQUESTS } from "./browser-requests.ts"
import { ACTING_REQUESTS, DIALOG_REQUEST, READING_REQUESTS } from "./page-requests.ts"
import { PICTURE_REQUESTS } from "./picture-requests.ts"

export const PROTOCOL_VERSION = 1

/** The most characters of one message, which is one line, in either direction. */
export const MAX_MESSAGE_CHARS = 64 * 1024 * 1024

/** Everything that an agent can ask of the browser. Scripts see the requests in this order. */
export const ControlRpcs = RpcGroup.make(
  ...TAB_REQUESTS,
  ...SITE_REQUESTS,
  ...READING_REQUESTS,
  ...ACTING_REQUESTS,
  ...PICTURE_REQUESTS,
  DIALOG_REQUEST,
)

type Requests = RpcGroup.Rpcs<typeof ControlRpcs>

export type RequestName = Requests["_tag"]
export type PayloadOf<Name extends RequestName> = Rpc.Payload<Extract<Requests, { readonly _tag: Name }>>
export type AnswerOf<Name extends RequestName> = Rpc.Success<Extract<Requests, { readonly _tag: Name }>>

export const REQUEST_NAMES = [...ControlRpcs.requests.keys()] as ReadonlyArray<RequestName>
