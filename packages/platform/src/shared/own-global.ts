/**
 * What our own scripts left in their world of a page. Where they left nothing, an element or frame that the page gave that name would
 * answer in its place.
 */
export const ownGlobal = <Name extends keyof typeof globalThis>(name: Name): (typeof globalThis)[Name] | undefined =>
  Object.hasOwn(globalThis, name) ? globalThis[name] : undefined

/** The same for code that is sent as text. */
export const ownGlobalText = (name: string): string => `(Object.hasOwn(globalThis, "${name}") ? ${name} : undefined)`
