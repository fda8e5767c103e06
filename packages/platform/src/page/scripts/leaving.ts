import type {} from "./driver.ts"

/** Where we are about to take the page; nothing for a reload or a close. */
export interface Departure {
  readonly url?: string
  readonly step?: -1 | 1
}

/** Gives the function that starts the same navigation anew, whatever has become of its link or form by then. */
export const repeatOf = ({ destination: { url }, navigationType, formData, sourceElement }: NavigateEvent) => {
  const create = <Name extends "a" | "form">(name: Name) =>
    document.createElementNS("http://www.w3.org/1999/xhtml", name) as HTMLElementTagNameMap[Name]
  const source = sourceElement as HTMLButtonElement | HTMLFormElement | HTMLAnchorElement | null
  if (formData) {
    const button = source instanceof HTMLFormElement ? undefined : (source as HTMLButtonElement | null)
    // A form's fields may hide its own members.
    const read = (name: string) => Reflect.get(HTMLFormElement.prototype, name, button?.form ?? source)
    const [enctype, acceptCharset, rel] = [button?.formEnctype || read("enctype"), read("acceptCharset"), read("rel")]
    const form = Object.assign(create("form"), { action: url, method: "post", target: "_self" })
    Object.assign(form, { enctype, acceptCharset, rel }).addEventListener("formdata", (event) => {
      for (const [name, value] of formData) event.formData.append(name, value)
    })
    return () => {
      document.documentElement.appendChild(form).submit()
      form.remove()
    }
  }
  if (source instanceof HTMLAnchorElement) {
    const { rel, referrerPolicy } = source
    return () => Object.assign(create("a"), { href: url, target: "_self", rel, referrerPolicy }).click()
  }
  if (navigationType === "reload") return () => location.reload()
  return () => location[navigationType === "replace" ? "replace" : "assign"](url)
}

/** Finds out whether the document objects to being left, for departures that can't be held once they have begun. */
export const holdDepartures = (prepareRepeat: typeof repeatOf): void => {
  const { listen, on, send } = ferrune
  if (window !== top) return

  const objectsIn = (frame: Window): boolean => {
    if (Array.from({ length: frame.length }, (_, index) => frame[index] as Window).some(objectsIn)) return true
    // That is all that a frame of another origin has for a prototype.
    if (Object.getPrototypeOf(frame) === null || !frame.navigator.userActivation.hasBeenActive) return false
    const event = frame.document.createEvent("BeforeUnloadEvent")
    event.initEvent("beforeunload", false, true)
    return !frame.dispatchEvent(event) || event.returnValue !== ""
  }
  const keepsDocument = ({ url, step }: Departure): boolean => {
    if (step) return navigation.entries()[(navigation.currentEntry?.index ?? 0) + step]?.sameDocument ?? false
    return url?.startsWith(`${location.href.replace(/#.*/s, "")}#`) ?? false
  }
  on("objects", (departure: Departure) => !keepsDocument(departure) && objectsIn(window))

  // A worker that was installed during this visit answers the next document, though not this one.
  let hasWorker = false
  let hasLooked = false
  const lookForWorker = () => {
    if (hasLooked || origin === "null") return
    hasLooked = true
    const found = () => {
      hasWorker = true
    }
    void navigator.serviceWorker?.ready.then(found)
    navigator.serviceWorker?.getRegistrations().then(
      ({ length }) => length > 0 && found(),
      () => {},
    )
  }
  for (const type of ["pointerdown", "keydown"]) listen(window, type, lookForWorker)

  /** What a service worker answers never pauses on its way. Whether another site has one can't be known here. */
  const mayMeetWorker = ({ destination: { url }, formData }: NavigateEvent): boolean => {
    if (url.startsWith(`${origin}/`)) return hasWorker || Boolean(navigator.serviceWorker?.controller)
    return !formData && /^https:|^http:\/\/(127\.[\d.]+|([^/]+\.)?localhost|\[::1\])[:/]/.test(url)
  }

  let held: { readonly url: string; readonly repeat: () => void } | undefined
  /** A form sets off only a moment after it was submitted. */
  let released: string | undefined
  listen(navigation as EventTarget, "navigate", (event: NavigateEvent) => {
    const { destination, navigationType } = event
    const leaves = !destination.sameDocument && event.downloadRequest === null
    if (!event.isTrusted || !event.cancelable || navigationType === "traverse" || !leaves) return
    const isReleased = released === destination.url
    released = undefined
    if (isReleased || !mayMeetWorker(event) || !objectsIn(window)) return
    held = { url: destination.url, repeat: prepareRepeat(event) }
    event.preventDefault()
    send("leaving", true, "latest")
  })
  on("leave", () => {
    released = held?.url
    held?.repeat()
  })
}
