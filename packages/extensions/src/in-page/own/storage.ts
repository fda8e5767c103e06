/*
 * Passes on to the main process what happens to the extension's storage, and for a private profile
 * replaces the areas with ones that live in the native `session` area. The replacement has to come
 * first: `watchStorage` and `tellAccess` take whatever `chrome.storage` holds when they are
 * called, and so work on the replaced areas and their events.
 */
import { makeEvent } from "../../shared/event.ts"
import { answering, type Call } from "../calls.ts"
import type { Space } from "../namespaces.ts"

type Changes = Readonly<Record<string, unknown>>
type Area = Record<string, unknown>
type Storage = Record<string, Area>
interface StorageEvent {
  readonly addListener: (listener: (changes: Changes, area: string) => void) => void
}

/**
 * Content scripts hear of changes through the main process, once one of them listens. Only who listens from the worker's first
 * moment on misses none, and has the worker woken for those that come while it rests.
 */
export const watchStorage = ({ storage }: Space, call: Call, isHeard: () => Promise<boolean>): void => {
  const { onChanged } = (storage ?? {}) as { onChanged?: StorageEvent }
  onChanged?.addListener(async (changes, area) => {
    // Asked anew for each change, since a content script may begin to listen later.
    if (await isHeard()) await call("storage.changed", [changes, area]).catch(() => {})
  })
}

/** The main process has to know what it may give to content scripts. */
export const tellAccess = ({ storage }: Space, call: Call): void => {
  for (const [name, area] of Object.entries((storage ?? {}) as Storage)) {
    const setNatively = area.setAccessLevel as ((options: object) => Promise<unknown>) | undefined
    // Entries such as `onChanged` are no areas and lack this method.
    if (setNatively === undefined) continue
    area.setAccessLevel = answering(async (options: { accessLevel: string }) => {
      // Chromium goes first: when it refuses the level, this throws and the main process isn't
      // told.
      await setNatively.call(area, options)
      await call("storage.setAccess", [name, options.accessLevel])
    })
  }
}

const MARK = "\u0001"

/** One area of a private profile, as keys of their own within the only area that never reaches the disk. */
const areaWithin = (session: Area, name: string): Area => {
  // Key `a` of `local` is held as mark, `local`, mark, `a`, so equal keys of different areas don't
  // collide.
  const prefix = `${MARK}${name}${MARK}`
  const run = (method: string, argument?: unknown) =>
    (session[method] as (argument?: unknown) => Promise<unknown>).call(session, argument)
  const own = async (): Promise<Record<string, unknown>> => {
    const all = (await run("get", null)) as Record<string, unknown>
    return Object.fromEntries(
      Object.entries(all).flatMap(([key, value]) =>
        key.startsWith(prefix) ? [[key.slice(prefix.length), value]] : [],
      ),
    )
  }
  const get = async (wanted?: unknown) => {
    const all = await own()
    if (wanted === null || wanted === undefined) return all
    // Only an object brings defaults. With `a` stored as 5, `{ a: 1, b: 2 }` gives `{ a: 5, b: 2
    // }`, while the string `c` gives `{}` when nothing is stored under it.
    const defaults = typeof wanted === "object" && !Array.isArray(wanted) ? (wanted as Record<string, unknown>) : {}
    const keys = typeof wanted === "string" ? [wanted] : Array.isArray(wanted) ? wanted : Object.keys(defaults)
    return Object.fromEntries(
      keys.filter((key) => key in all || key in defaults).map((key) => [key, all[key] ?? defaults[key]]),
    )
  }
  const set = (items: Record<string, unknown>) =>
    run("set", Object.fromEntries(Object.entries(items).map(([key, value]) => [prefix + key, value])))
  const remove = (keys: string | ReadonlyArray<string>) =>
    run(
      "remove",
      [keys].flat().map((key) => prefix + key),
    )
  const plain: Record<string, (argument: never) => Promise<unknown>> = {
    get,
    set,
    remove,
    getKeys: async () => Object.keys(await own()),
    // Removes this area's keys one by one, as the native `clear` would empty the other areas too.
    clear: async () => remove(Object.keys(await own())),
    getBytesInUse: async (wanted) => JSON.stringify(await get(wanted)).length,
    // Nothing to set here, but it has to exist: `tellAccess` wraps it and reports the level.
    setAccessLevel: async () => {},
  }
  return Object.fromEntries(
    Object.entries(plain).map(([method, answer]) => [
      method,
      (argument?: unknown, callback?: unknown) => {
        // The callback may stand first, as in `get(callback)`, which then reads the whole area.
        // With a callback nothing is returned, otherwise the promise.
        const done = typeof argument === "function" ? argument : callback
        const value = answer((typeof argument === "function" ? undefined : argument) as never)
        return typeof done === "function" ? void value.then((result) => done(result)) : value
      },
    ]),
  )
}

/** What extensions keep for a private profile is gone with it. */
export const keepStorageInMemory = (chrome: Space): void => {
  const native = chrome.storage as Storage | undefined
  if (native?.session === undefined) return
  const all = makeEvent()
  const areas = new Map<string, { readonly area: Area; readonly changes: ReturnType<typeof makeEvent> }>()
  // `session` gets a prefix as well, or its `get` would show the keys of the other two.
  for (const name of ["local", "sync", "session"]) {
    const changes = makeEvent()
    areas.set(name, { area: { ...areaWithin(native.session, name), onChanged: changes.event }, changes })
  }
  const { onChanged } = native as unknown as { onChanged: StorageEvent }
  onChanged.addListener((changes) => {
    // A held key splits into an empty text, the area's name and the key, so index 1 is the name.
    // One native change may touch several areas, and each then gets an event of its own.
    const byArea = Map.groupBy(Object.entries(changes), ([key]) => key.split(MARK)[1] ?? "")
    for (const [name, entries] of byArea) {
      const own = Object.fromEntries(entries.map(([key, change]) => [key.slice(key.lastIndexOf(MARK) + 1), change]))
      areas.get(name)?.changes.fire([own, name])
      all.fire([own, name])
    }
  })
  const own = Object.fromEntries([...areas].map(([name, { area }]) => [name, area]))
  // The later spread wins: the three areas replace the native ones, and whatever else the native
  // storage lists stays.
  const storage = { ...native, ...own, onChanged: all.event }
  Object.defineProperty(chrome, "storage", { value: storage, configurable: true, enumerable: true })
}
