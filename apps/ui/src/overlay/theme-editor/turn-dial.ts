/*
 * Makes an element work as a dial from 0 to 1 and reports each new value. Every gesture first
 * calls beginGesture, which decides whether to go on from the value kept here or to read the drawn
 * one from data-value; step then adds the change. A drag adds up the small turns between one move
 * and the next.
 */
import { mount } from "@ferrune/interface/runtime"

const KEY_STEP = 0.05
/**
 * A turn of 27 degrees changes the value by 0.1.
 */
const DEGREES_PER_RANGE = 270
const WHEEL_PIXELS_PER_RANGE = 600
const PIXELS_PER_LINE = 16
const DEAD_ZONE_PX = 6
const RESYNC_MS = 400

const KEYS: Readonly<Partial<Record<string, number>>> = {
  ArrowUp: KEY_STEP,
  ArrowRight: KEY_STEP,
  ArrowDown: -KEY_STEP,
  ArrowLeft: -KEY_STEP,
}

/** In degrees round the middle of the dial, or null where the smallest move would turn it far. */
const angleOn = (dial: HTMLElement, { clientX, clientY }: PointerEvent): number | null => {
  const { left, top, width, height } = dial.getBoundingClientRect()
  const [dx, dy] = [clientX - left - width / 2, clientY - top - height / 2]
  return Math.hypot(dx, dy) < DEAD_ZONE_PX ? null : (Math.atan2(dy, dx) * 180) / Math.PI
}

/**
 * Takes the short way past the seam at 180 degrees: from 170 to -170 is 20, not -340. Adding 540
 * keeps the remainder from being negative.
 */
const shortestTurn = (from: number, to: number): number => ((to - from + 540) % 360) - 180

/**
 * Turns a dial by pointer, wheel and keys. Quick gestures add up here, since the state that each one leads to arrives
 * later than the next gesture.
 */
export const TurnDial = mount("theme/TurnDial", (dial, _: {}, turned: (value: number) => void) => {
  const ending = new AbortController()
  const { signal } = ending
  let value = 0
  let gestureAt = 0
  let dragging = false
  let angle: number | null = null

  const beginGesture = () => {
    const now = Date.now()
    // Only after a pause is the drawn value taken over. Sooner, it could still lack the last
    // steps, and these would be lost.
    if (!dragging && now - gestureAt > RESYNC_MS) value = Number(dial.dataset.value ?? 0)
    gestureAt = now
  }
  const step = (change: number) => {
    const next = Math.min(1, Math.max(0, value + change))
    // At either end further turning reports nothing.
    if (next === value) return
    value = next
    turned(value)
  }
  const release = () => {
    if (!dragging) return
    dragging = false
    angle = null
    // The next gesture then reads the drawn value, however soon it comes.
    gestureAt = 0
  }

  const pressed = (event: PointerEvent) => {
    if (event.button !== 0) return
    event.preventDefault()
    dial.setPointerCapture(event.pointerId)
    dial.focus()
    beginGesture()
    dragging = true
    // A press turns nothing; it only notes where the turn begins.
    angle = angleOn(dial, event)
  }
  const moved = (event: PointerEvent) => {
    const next = dragging ? angleOn(dial, event) : null
    // Near the middle the last angle is kept, and the turn goes on from it once the pointer is
    // farther out.
    if (next === null) return
    if (angle !== null) step(shortestTurn(angle, next) / DEGREES_PER_RANGE)
    angle = next
  }
  const typed = (event: KeyboardEvent) => {
    const change = KEYS[event.key]
    if (change === undefined) return
    event.preventDefault()
    beginGesture()
    step(change)
  }
  const scrolled = (event: WheelEvent) => {
    event.preventDefault()
    beginGesture()
    // Three lines count as 48 pixels, a change of 0.08. Scrolling down lowers the value, hence the
    // minus.
    const pixels = event.deltaMode === WheelEvent.DOM_DELTA_LINE ? event.deltaY * PIXELS_PER_LINE : event.deltaY
    step(-pixels / WHEEL_PIXELS_PER_RANGE)
  }

  dial.addEventListener("pointerdown", pressed, { signal })
  dial.addEventListener("pointermove", moved, { signal })
  dial.addEventListener("pointerup", release, { signal })
  dial.addEventListener("lostpointercapture", release, { signal })
  dial.addEventListener("keydown", typed, { signal })
  // A passive listener could not keep the page from scrolling.
  dial.addEventListener("wheel", scrolled, { signal, passive: false })
  return { end: () => ending.abort() }
})
