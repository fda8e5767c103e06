import type { Native, PagePort } from "../../shared/page-port.ts"

/** Chromium asks for every frame in the name of its page: so the user is asked first, in the name of the frame. */
export const askForLocation = ({ ask, replace, apply }: PagePort): void => {
  if (!globalThis.Geolocation) return
  const { navigator } = globalThis
  const ownOf = Object.getOwnPropertyDescriptor(Navigator.prototype, "geolocation")?.get as Native
  const HALT = {}
  const halting = {
    __proto__: null,
    get enableHighAccuracy() {
      throw HALT
    },
  }
  /** Throws what Chromium has against the call. It looks at the options last, and there it is stopped before it acts. */
  const check = (native: Native, self: unknown, args: ReadonlyArray<unknown>) => {
    // For another window's, Chromium would ask in the name of that one.
    const own = self === apply(ownOf, navigator, []) ? self : undefined
    const options = args[2]
    // `document.all` is an object too, of the type "undefined".
    const isObject = typeof options === "object" || typeof options === "function" || typeof options === "undefined"
    try {
      apply(native, own, args.length === 0 ? args : [args[0], args[1], isObject ? halting : options])
    } catch (error) {
      if (error !== HALT) throw error
    }
  }
  /** The options are read when the page calls, and only then. */
  const read = (args: ReadonlyArray<unknown>): ReadonlyArray<unknown> => {
    const { enableHighAccuracy, maximumAge = 0, timeout = 2 ** 32 - 1 } = (args[2] ?? {}) as PositionOptions
    return [args[0], args[1], { __proto__: null, enableHighAccuracy, maximumAge: +maximumAge, timeout: +timeout }]
  }

  /** Chromium's number of each watch by the one that the page got, which could not wait for it. */
  const watches = new Map<number, number | undefined>()
  /** Chromium asks once for all calls that a document makes together. */
  let callAll: (() => void) | undefined
  // What the user refuses, Chromium refuses too, with the error that pages expect.
  const whenAnswered = (call: () => void) => {
    const callEarlier = callAll
    callAll = () => {
      callEarlier?.()
      call()
    }
    if (callEarlier) return
    ask("location", { isWatching: watches.size > 0 }, () => {
      const callWaiting = callAll
      callAll = undefined
      callWaiting?.()
    })
  }

  replace(Geolocation.prototype, "getCurrentPosition", (native, self, args) => {
    check(native, self, args)
    const wanted = read(args)
    whenAnswered(() => apply(native, self, wanted))
  })

  let last = 0
  replace(Geolocation.prototype, "watchPosition", (native, self, args) => {
    check(native, self, args)
    const wanted = read(args)
    const id = ++last
    whenAnswered(() => watches.has(id) && watches.set(id, apply(native, self, wanted) as number))
    watches.set(id, undefined)
    return id
  })
  replace(Geolocation.prototype, "clearWatch", (native, self, args) => {
    const id = Number(args[0])
    const watch = watches.get(id)
    if (watches.delete(id) && watch === undefined) return undefined
    return apply(native, self, watch === undefined ? args : [watch])
  })
}
