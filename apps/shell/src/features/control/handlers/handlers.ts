import { Effect } from "effect"
import { Answers } from "../approvals.ts"
import { boostHandlers } from "./boost-handlers.ts"
import { codeHandlers } from "./code-handlers.ts"
import type { AnsweredRequest, Handler, Handlers, Means } from "./handler.ts"
import { modHandlers } from "./mod-handlers.ts"
import { pageHandlers } from "./page-handlers.ts"
import { pictureHandlers } from "./picture-handlers.ts"
import { siteHandlers } from "./site-handlers.ts"
import { tabHandlers } from "./tab-handlers.ts"

/** Each has answers of the user of its own, also when a script makes it. */
const byItself =
  (handle: Handler<AnsweredRequest>): Handler<AnsweredRequest> =>
  (payload, client) =>
    Effect.suspend(() => Effect.provideService(handle(payload, client), Answers, new Map()))

/** How each request is carried out. */
export const makeHandlers = (means: Means): Handlers => {
  const all: Handlers = {
    ...tabHandlers(means),
    ...siteHandlers(means),
    ...pageHandlers(means),
    ...modHandlers(means),
    ...boostHandlers(means),
    ...pictureHandlers(means),
    ...codeHandlers(means, () => handlers),
  }
  const handlers = Object.fromEntries(
    Object.entries(all).map(([name, handle]) => [name, byItself(handle as Handler<AnsweredRequest>)]),
  ) as unknown as Handlers
  return handlers
}
