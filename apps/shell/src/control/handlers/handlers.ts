/*
 * Merges the request handlers of each area into one table, built from the same means; a request
 * named by two areas would go to the one spread later.
 */
import { boostHandlers } from "./boost-handlers.ts"
import { codeHandlers } from "./code-handlers.ts"
import type { Handlers, Means } from "./handler.ts"
import { modHandlers } from "./mod-handlers.ts"
import { pageHandlers } from "./page-handlers.ts"
import { pictureHandlers } from "./picture-handlers.ts"
import { siteHandlers } from "./site-handlers.ts"
import { tabHandlers } from "./tab-handlers.ts"

/** How each request is carried out. */
export const makeHandlers = (means: Means): Handlers => {
  // Code handlers get a function, not the table, which is unassigned until this statement ends.
  const handlers: Handlers = {
    ...tabHandlers(means),
    ...siteHandlers(means),
    ...pageHandlers(means),
    ...modHandlers(means),
    ...boostHandlers(means),
    ...pictureHandlers(means),
    ...codeHandlers(means, () => handlers),
  }
  return handlers
}
