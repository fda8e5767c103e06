import { showing } from "./long-press.ts"

/** Whoever presses again this soon hasn't seen yet what the last press did. */
const SOON_MS = 500
/** Whoever knows which key comes up there types on before that. */
const SOON_ON_KEYS_MS = 300
/** A finger that is down for longer is a hand that rests. */
const YOUNG_MS = 1500
/** No control of the till is smaller. */
const NEAR_PX = 40
/** A finger that taps moves by less. */
const STILL_PX = 15
const FINGERS = 10
/** On a keypad the order counts. */
const KEY = /^(padk|pink):/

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
  /** It became a scroll. */
  isCancelled?: boolean
  /** The click that it had is ours, and the only one. */
  hasClicked?: boolean
}

const isDown = ({ endedAt }: Press): boolean => endedAt === undefined

const isNear = (one: Place, other: Place, distance: number): boolean =>
  Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY) < distance

const elementAt = ({ clientX, clientY }: Place): Element | null => document.elementFromPoint(clientX, clientY)

const controlOf = (target: EventTarget | null): Control => {
  const control = target instanceof Element ? target.closest("[data-act], button, a, label") : null
  return control?.getAttribute("data-act") ?? control
}

const isKey = (control: Control): boolean => typeof control === "string" && KEY.test(control)

/** Whoever scrolled, asked for a menu or looked at an article doesn't press again what was there. */
const pressedNothing = ({ down, isCancelled }: Press): boolean => isCancelled || down.button !== 0 || showing.has(down)

/** Where the control of the last press has gone, the next one is meant for it, too, and not for what lies there now. */
const pressOf = (down: PointerEvent, last: Press | undefined): Press => {
  const met = controlOf(down.target)
  const follows =
    last !== undefined &&
    !pressedNothing(last) &&
    down.timeStamp - (last.endedAt ?? last.down.timeStamp) < (isKey(met) ? SOON_ON_KEYS_MS : SOON_MS) &&
    isNear(last.down, down, NEAR_PX) &&
    (met === last.control || controlOf(elementAt(last.down)) !== last.control)
  return follows ? { down, control: last.control, count: last.count + 1 } : { down, control: met, count: 1 }
}

/** For a finger that rests, or that is down together with others. */
const makeClick = (press: Press): void => {
  const { pointerId, clientX, clientY } = press.down
  const target = elementAt(press.down)
  if (target === null || target.closest(":disabled")) return
  target.dispatchEvent(new PointerEvent("click", { bubbles: true, cancelable: true, pointerId, clientX, clientY }))
  press.hasClicked = true
}

/**
 * What a press is, for every page that shows a till, by mouse, pen and finger: it counts when it comes down on a control and ends
 * there, by finger while it is young.
 */
export const listenForPresses = (page: Element): void => {
  /** The latest come first. */
  let presses: ReadonlyArray<Press> = []
  /** Chromium makes no click of what is down. */
  let isLeftOut = false
  const listen = (type: string, listener: (event: PointerEvent) => void): void =>
    page.addEventListener(type, listener as EventListener, { capture: true })
  const pressBy = ({ pointerId }: PointerEvent) => presses.find(({ down }) => down.pointerId === pointerId)
  /** Of two thumbs on a keypad the second may leave first. */
  const overtakenBy = (press: Press): ReadonlyArray<Press> => {
    const earlier = presses.slice(presses.indexOf(press) + 1).filter(isDown)
    return isKey(press.control) ? earlier.filter(({ control }) => isKey(control)).reverse() : []
  }

  listen("pointerdown", (down) => {
    for (const press of presses.filter(isDown)) {
      // What a finger's hold has opened covers its control and ended its press, also once this finger closes it.
      const isCovered = () => controlOf(elementAt(press.down)) !== press.control
      // A primary finger is the first after all have left.
      if (down.isPrimary || isCovered()) press.endedAt = down.timeStamp
    }
    presses = [pressOf(down, presses[0]), ...presses].slice(0, FINGERS)
    isLeftOut = !down.isPrimary
  })
  for (const type of ["pointerup", "pointercancel"]) {
    listen(type, (end) => {
      const press = pressBy(end)
      if (press === undefined || !isDown(press)) return
      press.endedAt = end.timeStamp
      press.isCancelled = type === "pointercancel"
      if (!isLeftOut || press.isCancelled || !isNear(press.down, end, STILL_PX)) return
      for (const key of overtakenBy(press)) {
        key.endedAt = end.timeStamp
        makeClick(key)
      }
      makeClick(press)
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
    const { down, count, endedAt = click.timeStamp, hasClicked } = press
    // Chromium counts 1, 2, 3 and begins anew.
    Object.defineProperty(click, "detail", { value: count })
    const rests = down.pointerType === "touch" && endedAt - down.timeStamp > YOUNG_MS
    if (control === press.control && !rests && !hasClicked && !showing.has(down)) return
    click.preventDefault()
    click.stopImmediatePropagation()
  })
}
