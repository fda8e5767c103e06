import type { PageRequest } from "./page-request.ts"
import { makeElements } from "./script/elements.ts"
import { makeFields } from "./script/fields.ts"
import { makeNames } from "./script/names.ts"
import { makeReader } from "./script/outline.ts"
import { makePlaces } from "./script/places.ts"
import { makeAnswers } from "./script/requests.ts"
import { makeRoles } from "./script/roles.ts"
import type { RefRange } from "./tabs.ts"

/**
 * Each request brings the whole script, and a document keeps the first one: functions that have run before are faster. The
 * answer leaves the page as text, since the protocol fails to take deeply nested ones apart.
 */
const SCRIPT = `(globalThis.__vesk ??= (() => {
  const elements = (${makeElements})()
  const roles = (${makeRoles})(elements)
  const names = (${makeNames})(elements, roles)
  const fields = (${makeFields})(elements, roles)
  const read = (${makeReader})(elements, roles, names, fields)
  const answer = (${makeAnswers})(elements, names, fields, read, (${makePlaces})(elements, names))
  return { ...elements.told, asking: elements.asking, answer: (request) => JSON.stringify(answer(request)) }
})())`

export const requestExpression = (request: PageRequest): string => `${SCRIPT}.answer(${JSON.stringify(request)})`

/** Run with a field that the page asked files for, it gives the number of its ref. */
export const askingExpression = (known: RefRange, base: number): string =>
  `${SCRIPT}.asking(node, ${JSON.stringify(known)}, ${base})`

/** Gives the element itself, to whoever asks for no value. */
export const lookupExpression = (table: "byRef" | "frames", key: string): string =>
  `globalThis.__vesk?.${table}.get(${JSON.stringify(key)})?.deref()`
