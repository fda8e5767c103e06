/** Gives a value in its plain form, or fails in Chromium's words when it isn't what belongs at that place. */
export type Read<Value = unknown> = (value: unknown, place: string) => Value

export type Shaped<Reader> = Reader extends Read<infer Value> ? Value : never

export const isObject = (value: unknown): value is Readonly<Record<string, unknown>> =>
  typeof value === "object" && value !== null && !Array.isArray(value)

const refuse = (place: string): never => {
  throw new Error(`Invalid value for '${place}'.`)
}

const only =
  <Value>(isRight: (value: unknown) => boolean): Read<Value> =>
  (value, place) =>
    isRight(value) ? (value as Value) : refuse(place)

export const anything: Read = (value) => value
/** Half a letter can't stand in an address, and whoever tries to put it there fails. */
export const text: Read<string> = (value, place) => (typeof value === "string" ? value.toWellFormed() : refuse(place))
export const flag = only<boolean>((value) => typeof value === "boolean")
/** No date is further away. What is reckoned from larger numbers ends in `Infinity` and `NaN`. */
const FARTHEST = 8.64e15
const finite = only<number>(Number.isFinite)
export const number: Read<number> = (value, place) => Math.max(-FARTHEST, Math.min(finite(value, place), FARTHEST))
export const integer = only<number>((value) => typeof value === "number" && (value | 0) === value)
export const object = only<object>(isObject)
export const oneOf = <const Value>(...values: ReadonlyArray<Value>): Read<Value> =>
  only((value) => values.includes(value as Value))

export const either =
  <One, Other>(one: Read<One>, other: Read<Other>): Read<One | Other> =>
  (value, place) => {
    try {
      return one(value, place)
    } catch {
      return other(value, place)
    }
  }

const isMissing = (value: unknown): value is null | undefined => value === null || value === undefined

export const maybe =
  <Value>(read: Read<Value>): Read<Value | undefined> =>
  (value, place) =>
    isMissing(value) ? undefined : read(value, place)

/** A text that is written anew; nothing stands for one that can't be read. */
export const written =
  (write: (text: string) => string | undefined): Read =>
  (value, place) =>
    (typeof value === "string" ? write(value) : undefined) ?? refuse(place)

export const list =
  <Value>(read: Read<Value>): Read<ReadonlyArray<Value>> =>
  (value, place) =>
    Array.isArray(value) ? value.map((one, index) => read(one, `${place}[${index}]`)) : refuse(place)

/** A list with one of each of these. */
export const tuple =
  <Values extends ReadonlyArray<unknown>>(
    ...reads: { readonly [Place in keyof Values]: Read<Values[Place]> }
  ): Read<Values> =>
  (value, place) =>
    Array.isArray(value) && value.slice(reads.length).every(isMissing)
      ? (reads.map((read, index) => read(value[index], `${place}[${index}]`)) as unknown as Values)
      : refuse(place)

/** An object whose members are all alike. */
export const table =
  <Value>(read: Read<Value>): Read<Readonly<Record<string, Value>>> =>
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

type Reads = Readonly<Record<string, Read>>
type Members<Readers extends Reads> = { readonly [Name in keyof Readers]: Shaped<Readers[Name]> }

/** An object with these members alone. The first may be missing or `null`, the second have to be there. */
export const options =
  <Optional extends Reads, Needed extends Reads = Record<never, Read>>(
    optional: Optional,
    needed?: Needed,
  ): Read<Partial<Members<Optional>> & Members<Needed>> =>
  (value, place) => {
    if (!isObject(value)) return refuse(place)
    const given = Object.entries(optional).filter(([name]) => !isMissing(value[name]))
    const read = [...Object.entries(needed ?? {}), ...given]
    return Object.fromEntries(read.map(([name, one]) => [name, one(value[name], `${place}.${name}`)])) as never
  }

/** What narrows down which things are meant. To let one that nobody knows pass would widen that, up to everything. */
export const conditions = <Optional extends Reads, Needed extends Reads = Record<never, Read>>(
  optional: Optional,
  needed?: Needed,
) => {
  const read = options(optional, needed)
  const known = new Set([...Object.keys(optional), ...Object.keys(needed ?? {})])
  return ((value, place) => {
    const unknown = isObject(value) && Object.keys(value).find((name) => !known.has(name) && !isMissing(value[name]))
    if (unknown) throw new Error(`Error at parameter '${place}': Unexpected property: '${unknown}'.`)
    return read(value, place)
  }) as typeof read
}
