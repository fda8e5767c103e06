/**
 * Lets scripts that come after the load event hear it all the same. Once that event has begun,
 * hearers of `load` and `pageshow` on the window are called from a timer instead of being
 * registered; until then they go to the native functions.
 */
type Hearer = EventListenerOrEventListenerObject

const TYPES = ["load", "pageshow"]

/**
 * The timestamp stays 0 until the load event starts.
 */
const isOver = (): boolean => performance.timing.loadEventStart > 0

/** Chromium runs content scripts before their document's load event, and many wait for it. Ours can come later, and hear it then. */
export const repeatLoad = (): void => {
  const add = window.addEventListener.bind(window)
  const callSoon = (type: string, hearer: Hearer) =>
    setTimeout(() => {
      const event = new Event(type)
      // An event that was never dispatched has no target, while a real load event on the window
      // names the document.
      Object.defineProperty(event, "target", { value: document })
      if (typeof hearer === "function") hearer.call(window, event)
      else hearer.handleEvent(event)
    })
  window.addEventListener = (type: string, hearer: Hearer | null, options?: boolean | AddEventListenerOptions) => {
    if (hearer && TYPES.includes(type) && isOver()) callSoon(type, hearer)
    else add(type, hearer as Hearer, options)
  }
  const plain = Object.getOwnPropertyDescriptor(window, "onload")
  Object.defineProperty(window, "onload", {
    configurable: true,
    enumerable: true,
    get: () => plain?.get?.call(window),
    set: (hearer: unknown) => {
      if (typeof hearer === "function" && isOver()) callSoon("load", hearer as EventListener)
      else plain?.set?.call(window, hearer)
    },
  })
}
