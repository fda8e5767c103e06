/** A press within this time of the last one belongs to the same row. */
const SOON_MS = 500
/** No control of the till is smaller. */
const NEAR_PX = 40
/** A finger that taps moves by less. */
const STILL_PX = 15
const CONTROLS = "[data-act], button, a, label"

interface Place {
  readonly clientX: number
  readonly clientY: number
}

const isNear = (one: Place, other: Place, distance: number): boolean =>
  Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY) < distance

const controlAt = (target: EventTarget | null): Element | null =>
  target instanceof Element ? target.closest(CONTROLS) : null

const holds = ({ left, right, top, bottom }: DOMRect, { clientX, clientY }: Place): boolean =>
  clientX >= left && clientX <= right && clientY >= top && clientY <= bottom

const actionAt = ({ clientX, clientY }: Place): string | null | undefined =>
  controlAt(document.elementFromPoint(clientX, clientY))?.getAttribute("data-act")

/**
 * Tells of each click which one in a row it is: those that soon follow the first, where it met its control. That control may be
 * gone by then, and another in its place: then one beside it counts as well, if it is so close that Chromium counts on.
 */
const clickCounter = (): ((click: MouseEvent) => number) => {
  let first: Place = { clientX: 0, clientY: 0 }
  let met = new DOMRect()
  let action: string | null | undefined
  let last = Number.NEGATIVE_INFINITY
  let clicks = 0
  return (click) => {
    const isBeside = () => click.detail > 1 && actionAt(first) !== action
    const isThere = isNear(click, first, NEAR_PX) && (holds(met, click) || isBeside())
    const follows = click.timeStamp - last < SOON_MS && isThere
    last = click.timeStamp
    if (follows) return ++clicks
    first = click
    const control = controlAt(click.target)
    met = (control ?? (click.target as Element)).getBoundingClientRect()
    action = control?.getAttribute("data-act")
    clicks = 1
    return clicks
  }
}

/** Chromium makes no click of a finger that rests, nor of fingers that are down together: these make it. */
const listenForFingers = (page: Element): void => {
  const downs = new Map<number, PointerEvent>()
  let isLeftOut = false
  const listen = (type: "pointerdown" | "pointerup" | "contextmenu", listener: (event: PointerEvent) => void): void =>
    page.addEventListener(type, (event) => {
      if ((event as PointerEvent).pointerType === "touch") listener(event as PointerEvent)
    })

  listen("pointerdown", (down) => {
    // The first finger after all have left.
    if (down.isPrimary) downs.clear()
    // What a finger's hold has opened covers its control and ended its press, also once this finger closes it.
    for (const [finger, { target, clientX, clientY }] of downs) {
      if (controlAt(document.elementFromPoint(clientX, clientY)) !== controlAt(target)) downs.delete(finger)
    }
    downs.set(down.pointerId, down)
    isLeftOut = !down.isPrimary
  })
  listen("contextmenu", (event) => {
    if ((event.target as Element).matches("input, textarea")) return
    event.preventDefault()
    // Two fingers that tap ask for a menu, too, but hold nothing.
    if (isLeftOut) event.stopImmediatePropagation()
    isLeftOut = true
  })
  listen("pointerup", ({ pointerId, clientX, clientY }) => {
    const down = downs.get(pointerId)
    if (!isLeftOut || down === undefined || !isNear(down, { clientX, clientY }, STILL_PX)) return
    const target = document.elementFromPoint(clientX, clientY)
    const control = controlAt(target)
    if (control === null || control !== controlAt(down.target) || control.matches(":disabled")) return
    target?.dispatchEvent(new MouseEvent("click", { bubbles: true, cancelable: true, detail: 1, clientX, clientY }))
  })
}

/** What a press is, for every page that shows a till: one click for each, by mouse and by finger, which knows its row. */
export const listenForPresses = (page: Element): void => {
  const count = clickCounter()
  page.addEventListener(
    "click",
    (event) => {
      const click = event as MouseEvent
      // Chromium counts 1, 2, 3 and begins anew; the keyboard's clicks have no number.
      if (click.detail > 0) Object.defineProperty(click, "detail", { value: count(click) })
    },
    { capture: true },
  )
  listenForFingers(page)
}
