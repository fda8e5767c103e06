import type { Mounted } from "@ferrune/interface/runtime"

type Handlers = {
  readonly pressed: () => void
  /** How far the pointer is to the right of where it was pressed. */
  readonly dragged: (dx: number) => void
  readonly released: () => void
}

/** Follows the pointer from a press on the element until it lets go, wherever it goes meanwhile. */
export const trackPress = (element: HTMLElement, { pressed, dragged, released }: Handlers): Mounted<object> => {
  const ending = new AbortController()
  const { signal } = ending
  let pressedAt: number | undefined
  // A finger that moves would scroll instead.
  element.style.touchAction = "none"
  const release = () => {
    if (pressedAt === undefined) return
    pressedAt = undefined
    released()
  }
  const press = ({ button, pointerId, clientX }: PointerEvent) => {
    if (button !== 0) return
    element.setPointerCapture(pointerId)
    pressedAt = clientX
    pressed()
  }
  const move = ({ clientX }: PointerEvent) => {
    if (pressedAt !== undefined) dragged(clientX - pressedAt)
  }
  element.addEventListener("pointerdown", press, { signal })
  element.addEventListener("pointermove", move, { signal })
  element.addEventListener("pointerup", release, { signal })
  // Chromium hands a finger's press on a narrow element to a neighbour, unless it hears clicks itself.
  element.addEventListener("click", () => {}, { signal })
  element.addEventListener("lostpointercapture", release, { signal })
  return {
    end: () => {
      release()
      ending.abort()
    },
  }
}
