import type { Native, PagePort } from "../../shared/page-port.ts"

type Call = readonly [found: unknown, failed: Native | null | undefined, options: Required<PositionOptions>]

/** No timer runs longer. */
const LONGEST_MS = 2 ** 31 - 1

/** Chromium asks for every frame in the name of its page: so the user is asked first, in the name of the frame. */
export const askForLocation = ({ ask, replace, apply }: PagePort): void => {
  if (!globalThis.Geolocation) return
  const { navigator, setTimeout, clearTimeout, addEventListener } = globalThis
  const [{ now }, { min }, { prototype }] = [Date, Math, GeolocationPositionError]
  const isHidden = Object.getOwnPropertyDescriptor(Document.prototype, "hidden")?.get as Native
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
  const read = (args: ReadonlyArray<unknown>): Call => {
    const { enableHighAccuracy = false, maximumAge = 0, timeout = 2 ** 32 - 1 } = (args[2] ?? {}) as PositionOptions
    const options = { __proto__: null, enableHighAccuracy, maximumAge: +maximumAge, timeout: +timeout }
    return [args[0], args[1] as Call[1], options]
  }

  /** Then no question keeps the next call waiting. */
  let isGranted = false
  /**
   * In Chromium the time that a page gives runs while the user is asked, which they are once they see the page. Whoever stops it
   * gets what is left, or nothing when the page was told that it is over.
   */
  const startTime = ([, failed, { timeout }]: Call, isWanted = () => true): (() => number | undefined) => {
    if (isGranted) return () => timeout
    let timer: ReturnType<typeof setTimeout> | undefined
    let [end, isOver] = [0, false]
    const expire = () => {
      isOver = true
      if (failed && isWanted())
        apply(failed, undefined, [{ __proto__: prototype, code: 3, message: "Timeout expired" }])
    }
    const start = () => {
      end = now() + timeout
      timer = setTimeout(expire, min(timeout, LONGEST_MS))
    }
    if (!apply(isHidden, document, [])) start()
    else apply(addEventListener, document, ["visibilitychange", start, { __proto__: null, once: true }])
    return () => {
      clearTimeout(timer)
      return isOver ? undefined : end - now()
    }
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
    ask("location", { isWatching: watches.size > 0 }, (answer) => {
      isGranted = answer === "granted"
      const callWaiting = callAll
      callAll = undefined
      callWaiting?.()
    })
  }

  replace(Geolocation.prototype, "getCurrentPosition", (native, self, args) => {
    check(native, self, args)
    const wanted = read(args)
    const stopTime = startTime(wanted)
    whenAnswered(() => {
      const timeout = stopTime()
      const [found, failed, options] = wanted
      // Chromium asks for what the user has answered, also when the page has given up.
      const call = timeout === undefined ? [() => {}] : [found, failed, { ...options, __proto__: null, timeout }]
      apply(native, self, call)
    })
  })

  let last = 0
  replace(Geolocation.prototype, "watchPosition", (native, self, args) => {
    check(native, self, args)
    const wanted = read(args)
    const id = ++last
    const stopTime = startTime(wanted, () => watches.has(id))
    whenAnswered(() => {
      stopTime()
      if (watches.has(id)) watches.set(id, apply(native, self, wanted) as number)
    })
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
