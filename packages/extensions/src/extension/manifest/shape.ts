/** Gives a value in its plain form, or fails in Chromium's words when it isn't what belongs at that place. */
export type Read = (value: unknown, place: string) => unknown

export const isObject = (value: unknown): value is Readonly<Record<string, unknown>> =>
  typeof value === "object" && value !== null && !Array.isArray(value)

const refuse = (place: string): never => {
  throw new Error(`Invalid value for '${place}'.`)
}

const only =
  (isRight: (value: unknown) => boolean): Read =>
  (value, place) =>
    isRight(value) ? value : refuse(place)

export const text = only((value) => typeof value === "string")
export const flag = only((value) => typeof value === "boolean")
export const oneOf = (...values: ReadonlyArray<unknown>): Read => only((value) => values.includes(value))

/** A text that is written anew; nothing stands for one that can't be read. */
export const written =
  (write: (text: string) => string | undefined): Read =>
  (value, place) =>
    (typeof value === "string" ? write(value) : undefined) ?? refuse(place)

export const list =
  (read: Read): Read =>
  (value, place) =>
    Array.isArray(value) ? value.map((one, index) => read(one, `${place}[${index}]`)) : refuse(place)

/** An object whose members are all alike. */
export const table =
  (read: Read): Read =>
  (value, place) =>
    isObject(value)
      ? Object.fromEntries(Object.entries(value).map(([name, one]) => [name, read(one, `${place}["${name}"]`)]))
      : refuse(place)

/** An object with these members, each of which may be missing. Others may hold anything. */
export const members =
  (reads: Readonly<Record<string, Read>>): Read =>
  (value, place) => {
    if (!isObject(value)) return refuse(place)
    const known = Object.entries(reads).filter(([name]) => value[name] !== undefined)
    return {
      ...value,
      ...Object.fromEntries(known.map(([name, read]) => [name, read(value[name], place ? `${place}.${name}` : name)])),
    }
  }
