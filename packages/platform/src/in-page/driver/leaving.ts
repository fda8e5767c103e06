import type { Departure } from "../../shared/page-channels.ts"
import { withoutFragment } from "../../shared/without-fragment.ts"
import type {} from "./driver.ts"

/** Gives the function that starts the same navigation anew, whatever has become of its link or form by then. */
const repeatOf = ({ destination: { url }, navigationType, formData, sourceElement }: NavigateEvent) => {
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

/** Whether the document may object to being left for that place, which Chromium asks only where the user did something. */
export const tellObjections = (): void => {
  const keepsDocument = ({ url, step }: Departure): boolean => {
    if (step) return navigation.entries()[(navigation.currentEntry?.index ?? 0) + step]?.sameDocument ?? false
    return url?.startsWith(`${withoutFragment(location.href)}#`) ?? false
  }
  ferrune.on("keepsDocument", keepsDocument)
  ferrune.on("mayObject", (departure) => navigator.userActivation.hasBeenActive && !keepsDocument(departure))
}

/** Stops a departure that the document begins itself and then objects to, until the main process is ready to hold it. */
export const holdDepartures = (): void => {
  const { listen, on, push } = ferrune
  if (window !== top) return
  const LONGEST_WAIT_MS = 3_000
  const STEP_BEGINS_MS = 5_000

  tellObjections()

  /** Nothing that would let a script sleep is allowed while its page is being left. */
  const standStill = (url: string | null): void => {
    const until = performance.now() + LONGEST_WAIT_MS
    const awaitScripting = (state: string) => {
      const isOver = () => matchMedia(`(scripting: ${state})`).matches || performance.now() > until
      // An optimised loop lets commands in only where a function is entered, and this call can't be inlined.
      while (!JSON.parse("0", isOver));
    }
    push("objecting", url)
    awaitScripting("none")
    push("signSeen", true)
    awaitScripting("enabled")
  }

  const windowsIn = (frame: Window): ReadonlyArray<Window> => [
    // That is all that a frame of another origin has for a prototype.
    ...(Object.getPrototypeOf(frame) === null ? [] : [frame]),
    ...Array.from({ length: frame.length }, (_, index) => windowsIn(frame[index] as Window)).flat(),
  ]

  let watch: AbortController | undefined
  let repeatHeld: (() => void) | undefined
  /** Listens after the page's own listeners, and not for long: a page that hangs with such a listener can't be left. */
  const awaitObjection = (url: string | null, prepare: () => () => void, withinMs: number): void => {
    watch?.abort()
    const own = new AbortController()
    watch = own
    setTimeout(() => own.abort(), withinMs)
    const hear = ({ isTrusted, defaultPrevented, returnValue }: BeforeUnloadEvent) => {
      if (!isTrusted || !(defaultPrevented || returnValue)) return
      own.abort()
      repeatHeld = prepare()
      standStill(url)
    }
    for (const frame of windowsIn(window)) frame.addEventListener("beforeunload", hear, { signal: own.signal })
  }

  listen(navigation as EventTarget, "navigate", (event: NavigateEvent) => {
    const { destination, navigationType, isTrusted, downloadRequest } = event
    if (!isTrusted || !navigator.userActivation.hasBeenActive) return
    if (navigationType === "traverse") watch?.abort()
    else if (!destination.sameDocument && downloadRequest === null)
      awaitObjection(destination.url, () => repeatOf(event), 0)
  })
  on("stepping", (repeat) => {
    if (navigator.userActivation.hasBeenActive) awaitObjection(null, () => repeat, STEP_BEGINS_MS)
  })
  on("repeatDeparture", () => repeatHeld?.())
}
