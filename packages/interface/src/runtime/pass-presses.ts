const CLICKS = ["click", "dblclick", "auxclick", "contextmenu"]
/** No hand is quite still. */
const STILL_PIXELS = 4

interface Press {
  readonly element: Element
  readonly at: PointerEvent
  /** Its click may come to something else by itself. */
  isMoved: boolean
}

let running: ViewTransition | undefined
let press: Press | undefined

const goesDown = (at: PointerEvent): void => {
  running?.skipTransition()
  const element = running ? document.elementFromPoint(at.clientX, at.clientY) : at.target
  press = element instanceof Element ? { element, at, isMoved: running !== undefined } : undefined
}

/** Its clicks come at once. */
const ends = (): void => {
  const ended = press
  setTimeout(() => {
    if (press === ended) press = undefined
  })
}

const isSamePlace = ({ element, at }: Press, { clientX, clientY }: MouseEvent): boolean =>
  Math.hypot(clientX - at.clientX, clientY - at.clientY) <= STILL_PIXELS ||
  element.contains(document.elementFromPoint(clientX, clientY))

const redirect = (event: MouseEvent): void => {
  if (!event.isTrusted || !press?.isMoved || press.element.contains(event.target as Node)) return
  event.preventDefault()
  event.stopImmediatePropagation()
  const { element } = press
  if (element.isConnected && isSamePlace(press, event)) element.dispatchEvent(new MouseEvent(event.type, event))
}

/**
 * The browser hides what moves in a transition from the pointer, and a row may have moved on when its press ends. So a
 * press ends the transition, and its click goes to what lay there when it began: a user who closes one tab after the
 * other must not wait for the rows.
 */
export const passPresses = (): void => {
  const listen = (type: string, listener: (event: never) => void) =>
    document.addEventListener(type, listener as EventListener, { capture: true })
  listen("pointerdown", goesDown)
  for (const type of ["pointerup", "pointercancel"]) listen(type, ends)
  for (const type of CLICKS) listen(type, redirect)
}

export const followTransition = (transition: ViewTransition): void => {
  running = transition
  if (press) press.isMoved = true
  transition.finished.finally(() => {
    if (running === transition) running = undefined
  })
}
