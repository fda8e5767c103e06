/*
 * Sets the shape that the request handlers share. Functions that make handlers take what they need
 * from Means, and each handler gets a decoded payload with the number of the client that sent it,
 * then answers or fails with a ControlError.
 */
import type { AnswerOf, ControlError, PayloadOf, RequestName } from "@ferrune/control"
import type { Desktop, Engine } from "@ferrune/engine"
import type { Effect } from "effect"
import type { PageDriver } from "../../driving/page-driver.ts"
import type { Approvals } from "../approvals.ts"
import type { BrowserInterface } from "../browser-interface.ts"
import type { FileKeeper } from "../chosen-files.ts"
import type { PopupDriver } from "../popups.ts"
import type { Road } from "../road.ts"

/** What the requests are carried out with. */
export interface Means {
  readonly browser: BrowserInterface
  readonly driver: PageDriver
  readonly popups: PopupDriver
  readonly approvals: Approvals
  readonly road: Road
  readonly fileKeeper: FileKeeper
  readonly desktop: Desktop["Service"]
  readonly automation: Engine["Service"]["automation"]
}

/** Every request but the one that answers with a stream. */
export type AnsweredRequest = Exclude<RequestName, "watch">

export type Handler<Name extends AnsweredRequest> = (
  payload: PayloadOf<Name>,
  client: number,
) => Effect.Effect<AnswerOf<Name>, ControlError>

/**
 * Without a type argument this demands a handler for each answered request, so a new request name
 * fails to compile where a full set is built. Files that handle a few check themselves against
 * Partial<Handlers>.
 */
export type Handlers<Name extends AnsweredRequest = AnsweredRequest> = { readonly [Each in Name]: Handler<Each> }
