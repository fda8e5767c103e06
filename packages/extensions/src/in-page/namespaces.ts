/*
 * Fills `chrome` from two tables: a namespace whose needs aren't met is left out, and the
 * functions of the others become wrappers that hand their name and arguments to `call`. Events go
 * the other way: addNamespaces registers each under its full name with the object from makeEvents,
 * and whoever receives news from outside passes it to `fire` on that same object. makeEvents must
 * therefore come first, and its object must be shared by both sides. It also gathers the names
 * that are listened to and tells them in batches.
 */
import { API, NATIVE, words } from "../shared/api-table.ts"
import { type EventSource, makeEvent } from "../shared/event.ts"
import { answering, type Call } from "./calls.ts"
import { answeringMessage } from "./messages.ts"
import { namedValues } from "./named-values.ts"

export type Space = Record<string, unknown>

/** The names of the events that the extension listens to, told together. */
export const makeEvents = (call: Call) => {
  // Three states: `sources` finds an event by its full name, `told` holds the names already taken
  // up, so that each is reported once, and `news` holds those not yet sent.
  const sources = new Map<string, EventSource>()
  const told = new Set<string>()
  let news: Array<string> = []
  const tell = () => {
    // The list is swapped before the call, so names heard while the call is under way go into the
    // next batch.
    const listened = news
    news = []
    call("events.listen", listened).catch((cause: unknown) => console.warn("Events may be missed:", cause))
  }
  const flush = () => {
    if (news.length > 0) tell()
  }
  const hear = (name: string) => () => {
    if (told.has(name)) return
    told.add(name)
    // Only the first name of a batch queues a flush. Three events listened to in one run of a
    // script go out as one call with three names. If something else flushes sooner, the queued one
    // finds nothing and does nothing.
    if (news.push(name) === 1) queueMicrotask(flush)
  }
  return {
    hear,
    /** Also when there is nothing to tell. */
    tell,
    flush,
    add: (name: string): EventSource => {
      // Adding a name a second time replaces its source, and `fire` then reaches only the newer
      // one.
      const source = makeEvent(hear(name))
      sources.set(name, source)
      return source
    },
    fire: (name: string, args: ReadonlyArray<unknown>): boolean => {
      // The result tells whether the name is registered here, not whether anyone listens.
      const source = sources.get(name)
      source?.fire(args)
      return source !== undefined
    },
  }
}

export type Events = ReturnType<typeof makeEvents>

const refusedEvent = (name: string) => {
  // The `fire` half is dropped, so nothing can reach its listeners. The event exists so that a
  // script that uses it doesn't stop at an undefined member.
  const { event } = makeEvent(() => console.error(`${name} can't be had in this browser`))
  return event
}

const settingOf = (space: string, name: string, call: Call): Space => ({
  onChange: makeEvent().event,
  get: answering((details: object = {}) => call(`${space}.get`, [name, details])),
  set: answering((details: object) => call(`${space}.set`, [name, details])),
  clear: answering(async () => {}),
})

/** At a path such as "services.passwordSavingEnabled". */
const addAt = (members: Space, path: string, value: unknown): void => {
  // "services.passwordSavingEnabled" splits into "services" and one more step. The inner object is
  // reused when it exists, so several settings under "services" end up side by side.
  const [name = "", ...rest] = path.split(".")
  if (rest.length === 0) members[name] = value
  else {
    const inner = (members[name] ?? {}) as Space
    members[name] = inner
    addAt(inner, rest.join("."), value)
  }
}

/** What a page in a frame of a web page reaches through the worker. */
export const addNative = (chrome: Space, permissions: ReadonlySet<string>, call: Call): void => {
  for (const { space, needs, functions, missingEvents } of NATIVE) {
    // One of the listed permissions is enough, and an entry without a list needs none.
    if (needs && !needs.some((permission) => permissions.has(permission))) continue
    const run = (name: string) => answering((...args) => call("native.run", [`${space}.${name}`, args]))
    const members = {
      ...namedValues(space),
      ...Object.fromEntries(words(functions).map((name) => [name, run(name)])),
      ...Object.fromEntries(words(missingEvents).map((name) => [name, refusedEvent(`${space}.${name}`)])),
    }
    // Members go in one by one, so what the namespace already holds under other names stays.
    for (const [name, member] of Object.entries(members)) addAt(chrome, `${space}.${name}`, member)
  }
}

/** Of a function only its text can leave the extension's context. */
const withText = ({ func, function: former, ...rest }: { func?: unknown; function?: unknown }): object => {
  // Both spellings leave as `func`: { function: f } becomes { func: "<text of f>" }. An injection
  // with neither passes on without it.
  const run = func ?? former
  return run === undefined ? rest : { ...rest, func: String(run) }
}

/** Adds what the extension may use to its `chrome`. */
export const addNamespaces = (chrome: Space, permissions: ReadonlySet<string>, events: Events, call: Call): void => {
  const define = (name: string, value: unknown) => {
    // Redefining a property that isn't configurable as configurable throws a TypeError, so such a
    // one gets its new value by assignment.
    const isLasting = Object.getOwnPropertyDescriptor(chrome, name)?.configurable === false
    if (isLasting) chrome[name] = value
    else Object.defineProperty(chrome, name, { value, configurable: true, enumerable: true, writable: true })
  }
  for (const [space, { needs, functions, events: eventNames, missingEvents, settings, constants }] of Object.entries(
    API,
  )) {
    if (needs && !needs.some((permission) => permissions.has(permission))) continue
    // Later steps overwrite earlier ones of the same name: named values, constants, functions,
    // events, missing events, settings.
    const members: Space = { ...namedValues(space), ...constants }
    for (const name of words(functions)) {
      const waiting = name === "sendMessage" ? answeringMessage : answering
      members[name] = waiting((...args) => call(`${space}.${name}`, args))
    }
    // Has to follow the loop above, whose general wrapper it replaces: a function among the
    // arguments must become text first.
    if (space === "scripting")
      members.executeScript = answering((injection) => call("scripting.executeScript", [withText(injection)]))
    for (const name of words(eventNames)) members[name] = events.add(`${space}.${name}`).event
    for (const name of words(missingEvents)) members[name] = refusedEvent(`${space}.${name}`)
    for (const path of words(settings)) addAt(members, path, settingOf(space, path, call))
    define(space, members)
  }
}
