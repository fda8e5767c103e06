import { DRIVING_SCRIPT } from "./document-scripts.ts"
import type { PageRequest, RefRange } from "./shared/page-request.ts"

/** Each request brings the whole script, and a document keeps the first one: functions that have run before are faster. */
const SCRIPT = `(globalThis.__vesk ?? ${DRIVING_SCRIPT}, globalThis.__vesk)`

export const requestExpression = (request: PageRequest): string => `${SCRIPT}.answer(${JSON.stringify(request)})`

/** Run with a field that the page asked files for, it gives the number of its ref. */
export const askingExpression = (known: RefRange, base: number): string =>
  `${SCRIPT}.asking(node, ${JSON.stringify(known)}, ${base})`

/** Gives the element itself, for callers that take an object in place of a value. */
export const lookupExpression = (table: "byRef" | "frames", key: string): string =>
  `globalThis.__vesk?.${table}.get(${JSON.stringify(key)})?.deref()`
