/** Whoever presses again this soon hasn't seen yet what the last press did. */
const SOON_MS = 500
/** A finger that is down for longer is a hand that rests. */
const YOUNG_MS = 1500
/** No control of the till is smaller. */
const NEAR_PX = 40
/** A finger that taps moves by less. */
const STILL_PX = 15
const FINGERS = 10

type Place = Pick<MouseEvent, "clientX" | "clientY">

/** Its action, as drawing anew can give its element to another control; a link has none. */
type Control = string | Element | null

interface Press {
  readonly down: PointerEvent
  /** What it is meant for. */
  readonly control: Control
  /** Which one in a row it is. */
  readonly count: number
  endedAt?: number
}

const isNear = (one: Place, other: Place, distance: number): boolean =>
  Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY) < distance

const elementAt = ({ clientX, clientY }: Place): Element | null => document.elementFromPoint(clientX, clientY)

const controlOf = (target: EventTarget | null): Control => {
  const control = target instanceof Element ? target.closest("[data-act], button, a, label") : null
  return control?.getAttribute("data-act") ?? control
}

/** Where the control of the last press has gone, the next one is meant for it, too, and not for what lies there now. */
const pressOf = (down: PointerEvent, presses: ReadonlyArray<Press>): Press => {
  const met = controlOf(down.target)
  const last = presses.find(
    ({ down: earlier, control, endedAt = earlier.timeStamp }) =>
      down.timeStamp - endedAt < SOON_MS &&
      isNear(earlier, down, NEAR_PX) &&
      (met === control || controlOf(elementAt(earlier)) !== control),
  )
  return { down, control: last?.control ?? met, count: (last?.count ?? 0) + 1 }
}

/** For a finger that rests, or that is down together with others. */
const makeClick = ({ down }: Press): void => {
  const { pointerId, clientX, clientY } = down
  const target = elementAt(down)
  if (target === null || target.closest(":disabled")) return
  target.dispatchEvent(new PointerEvent("click", { bubbles: true, cancelable: true, pointerId, clientX, clientY }))
}

/**
 * What a press is, for every page that shows a till, by mouse, pen and finger: it counts when it comes down on a control, and ends
 * or is overtaken by another finger while it is young.
 */
export const listenForPresses = (page: Element): void => {
  /** The latest come first. */
  let presses: ReadonlyArray<Press> = []
  /** Chromium makes no click of what is down. */
  let isLeftOut = false
  const listen = (type: string, listener: (event: PointerEvent) => void): void =>
    page.addEventListener(type, listener as EventListener, { capture: true })
  const pressBy = ({ pointerId }: PointerEvent) => presses.find(({ down }) => down.pointerId === pointerId)

  listen("pointerdown", (down) => {
    const overtaken = down.isPrimary ? [] : presses.filter(({ endedAt }) => endedAt === undefined)
    presses = [pressOf(down, presses), ...presses].slice(0, FINGERS)
    isLeftOut = !down.isPrimary
    for (const press of overtaken) {
      press.endedAt = down.timeStamp
      makeClick(press)
    }
  })
  for (const type of ["pointerup", "pointercancel"]) {
    listen(type, (end) => {
      const press = pressBy(end)
      if (press === undefined || press.endedAt !== undefined) return
      press.endedAt = end.timeStamp
      if (isLeftOut && type === "pointerup" && isNear(press.down, end, STILL_PX)) makeClick(press)
    })
  }
  listen("contextmenu", (event) => {
    if (event.pointerType !== "touch" || (event.target as Element).matches("input, textarea")) return
    event.preventDefault()
    // Two fingers that tap ask for a menu, too, but hold nothing.
    if (isLeftOut) event.stopImmediatePropagation()
    isLeftOut = true
  })
  listen("click", (click) => {
    const press = pressBy(click)
    const control = controlOf(click.target)
    // Those of the keyboard and of programs belong to no press.
    if (press === undefined || control === null) return
    const { down, count, endedAt = click.timeStamp } = press
    // Chromium counts 1, 2, 3 and begins anew.
    Object.defineProperty(click, "detail", { value: count })
    const rests = down.pointerType === "touch" && endedAt - down.timeStamp > YOUNG_MS
    if (control === press.control && !rests) return
    click.preventDefault()
    click.stopImmediatePropagation()
  })
}
