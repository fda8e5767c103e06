const CONTROL = `a[href], button, input, select, textarea, summary, [tabindex], [draggable="true"], [contenteditable]`
const STARTS_AFTER_PX = 4

/** What lies in such a region belongs to it too, unless it says otherwise. */
export const isFree = (element: Element): boolean =>
  getComputedStyle(element).getPropertyValue("app-region") === "drag" && !element.closest(CONTROL)

const isBetweenRows = (list: Element, y: number): boolean =>
  (list.matches("ul") || getComputedStyle(list).overflowY === "auto") &&
  y < (list.lastElementChild?.getBoundingClientRect().bottom ?? 0)
const isHandle = ({ target, clientY }: MouseEvent): boolean =>
  target instanceof Element &&
  // A press falls through whatever is in a view transition.
  !document.activeViewTransition &&
  !isBetweenRows(target, clientY) &&
  !target.closest(".title-row") &&
  isFree(target)
const host = parent as Window & { maximize?: () => void; restore?: () => void }
const isMaximized = (): boolean => host.matchMedia("(display-state: maximized)").matches

/**
 * Moves the window by what the document marks with `app-region: drag` below its title rows, where no control lies. If the desktop did
 * it there too, the wheel and the right button would go to it.
 */
export const moveWindow = (): void => {
  let start: { readonly x: number; readonly y: number; readonly left: number; readonly top: number } | undefined
  let isMoving = false
  let isRestoring = false

  addEventListener("pointerdown", (event) => {
    if (event.button !== 0 || event.defaultPrevented || !isHandle(event)) return
    start = { x: event.screenX, y: event.screenY, left: host.screenX, top: host.screenY }
    isMoving = false
    isRestoring = false
  })
  addEventListener("pointermove", ({ screenX, screenY, pointerId }) => {
    if (start === undefined) return
    const [right, down] = [screenX - start.x, screenY - start.y]
    if (!isMoving && Math.hypot(right, down) < STARTS_AFTER_PX) return
    // Any sooner, and a double click would have lost its target.
    if (!isMoving) document.documentElement.setPointerCapture(pointerId)
    if (!isMoving && isMaximized()) {
      // A move takes along the size that the window has, which must no longer be the screen's.
      isRestoring = true
      host.addEventListener(
        "resize",
        () => {
          isRestoring = false
        },
        { once: true },
      )
      host.restore?.()
      // The restored window comes under the pointer.
      start = { x: screenX, y: screenY, left: screenX - 100, top: screenY - 10 }
    }
    isMoving = true
    if (!isRestoring) host.moveTo(start.left + screenX - start.x, start.top + screenY - start.y)
  })
  const stop = () => {
    start = undefined
  }
  addEventListener("pointerup", ({ screenY }) => {
    if (start && isMoving && screenY <= 0) host.maximize?.()
    stop()
  })
  addEventListener("pointercancel", stop)
  addEventListener("dblclick", (event) => {
    if (event.defaultPrevented || !isHandle(event)) return
    if (isMaximized()) host.restore?.()
    else host.maximize?.()
  })
}
