import type { PagePort } from "../../shared/page-port.ts"

/** Chromium asks for every frame in the name of its page: so the user is asked first, in the name of the frame. */
export const askForLocation = ({ ask, replace, apply }: PagePort): void => {
  if (!globalThis.Geolocation) return
  const { featurePolicy } = document as { featurePolicy?: { allowsFeature: (name: string) => boolean } }
  const mayAsk = (callback: unknown) =>
    typeof callback === "function" && featurePolicy?.allowsFeature("geolocation") !== false
  // What the user refuses, Chromium refuses too, with the error that pages expect.
  replace(Geolocation.prototype, "getCurrentPosition", (native, self, args) => {
    if (!mayAsk(args[0])) return apply(native, self, args)
    ask("location", true, () => apply(native, self, args))
  })

  /** Chromium's number of each watch by the one that the page got, which could not wait for it. */
  const watches = new Map<number, number | undefined>()
  let last = 0
  replace(Geolocation.prototype, "watchPosition", (native, self, args) => {
    if (!mayAsk(args[0])) return apply(native, self, args)
    const id = ++last
    watches.set(id, undefined)
    ask("location", true, () => watches.has(id) && watches.set(id, apply(native, self, args) as number))
    return id
  })
  replace(Geolocation.prototype, "clearWatch", (native, self, args) => {
    const id = Number(args[0])
    const watch = watches.get(id)
    if (watches.delete(id) && watch === undefined) return undefined
    return apply(native, self, watch === undefined ? args : [watch])
  })
}
