import type { PagePort } from "../../shared/page-port.ts"

/**
 * Connects a page's own world with ours before anything of the page runs. The page can change every built-in afterwards: so
 * all that is used later is taken here, and objects that are handed on have no prototype to inherit from.
 */
export const openPort = (handshake: string, replace: PagePort["replace"]): PagePort | undefined => {
  const { apply } = Reflect
  const { addEventListener, dispatchEvent } = EventTarget.prototype
  const { getOwnPropertyDescriptor } = Object
  const [Question, Refusal] = [CustomEvent, DOMException]
  const { stringify } = JSON
  const readDetail = getOwnPropertyDescriptor(CustomEvent.prototype, "detail")?.get as () => string

  const port = new EventTarget()
  const greeting = new MouseEvent(handshake, { relatedTarget: port, cancelable: true })
  const greet = () => !apply(dispatchEvent, window, [greeting])
  let isOpen = greet()
  /** Sends what was asked before the port was open. */
  let sendWaiting = () => {}
  const open = () => {
    if (isOpen || !greet()) return
    isOpen = true
    sendWaiting()
  }
  if (!isOpen) {
    // Either this window has its port already, or it is new and stands still with its opener: then no listener runs.
    port.addEventListener("test", (event) => event.preventDefault())
    if (!port.dispatchEvent(new Event("test", { cancelable: true }))) return undefined
    setTimeout(open)
  }

  const listen = (type: string, then: (detail: string) => void, once: boolean) => {
    const listener = (event: Event) => then(apply(readDetail, event, []))
    apply(addEventListener, port, [type, listener, { __proto__: null, once }])
  }
  const hear: PagePort["hear"] = (subject, then) => listen(subject, then, false)
  let lastId = 0
  const ask: PagePort["ask"] = (subject, details, then) => {
    const id = `${++lastId}`
    listen(id, then, true)
    // The page could have every other object written as it likes.
    const about = typeof details === "object" ? { __proto__: null, ...details } : details
    const detail = stringify({ __proto__: null, id, subject, details: about })
    const send = () => apply(dispatchEvent, port, [new Question("ask", { __proto__: null, detail } as object)])
    if (isOpen) return void send()
    const sendEarlier = sendWaiting
    sendWaiting = () => {
      sendEarlier()
      send()
    }
    open()
  }
  return { ask, hear, replace, apply, refusal: () => new Refusal("Permission denied", "NotAllowedError") }
}
