/*
 * Replaces some namespaces of `chrome` with copies in which reading still reaches the native
 * functions, while changes are refused. The copy is built by walking through each namespace, and
 * nested ones are walked through in the same way.
 */
import { answering } from "./calls.ts"
import type { Space } from "./namespaces.ts"

type Get = (details: object) => Promise<{ readonly value: unknown }>

const refusal = (name: string) => new Error(`${name} would change every profile, so extensions can't in this browser`)

const isObject = (value: unknown): value is Space => typeof value === "object" && value !== null

type Read = (...args: ReadonlyArray<unknown>) => Promise<unknown>

/**
 * Tells the extension beforehand that it can't change the setting. Answers without
 * `levelOfControl` pass as they are.
 */
const markHeld = (found: unknown): unknown =>
  isObject(found) && "levelOfControl" in found ? { ...found, levelOfControl: "not_controllable" } : found

/** A setting that an extension wants as it is stays so, and only that. */
const settingOf = (native: Space, name: string): Space => {
  const get = (details: object) => (native.get as Get)(details)
  return {
    onChange: native.onChange,
    get: answering(async (details: object = {}) => markHeld(await get(details))),
    set: answering(async ({ value }: { value: unknown }) => {
      // Compared as JSON, since values may be objects. If the setting is true, setting true
      // succeeds without a native call and setting false rejects.
      if (JSON.stringify((await get({})).value) !== JSON.stringify(value)) throw refusal(`${name}.set`)
    }),
    clear: answering(async () => {}),
  }
}

const readOnly = (space: Space, path: string): Space =>
  Object.fromEntries(
    Object.entries(space).map(([name, value]) => {
      const full = `${path}.${name}`
      // The capital letter matters: `setFont` is refused, but a name such as `settings` isn't
      // taken for a setter.
      if (typeof value === "function" && /^(set|clear)[A-Z]/.test(name))
        return [name, answering(() => Promise.reject(refusal(full)))]
      if (typeof value === "function")
        return [name, answering(async (...args) => markHeld(await (value as Read)(...args)))]
      // Events stay the native objects, so listeners still hear of changes.
      if (!isObject(value) || "addListener" in value) return [name, value]
      // Whatever has both `get` and `set` is one setting. Other objects are namespaces, whose path
      // grows for the message, as in `privacy.network`.
      return [name, "get" in value && "set" in value ? settingOf(value, full) : readOnly(value, full)]
    }),
  )

const SHARED = ["fontSettings", "privacy", "proxy"]

/** Chromium has these only once for all profiles: extensions may read them. */
export const keepSettings = (chrome: Space): void => {
  for (const name of SHARED) {
    const space = chrome[name]
    if (isObject(space))
      Object.defineProperty(chrome, name, { value: readOnly(space, name), configurable: true, enumerable: true })
  }
}
