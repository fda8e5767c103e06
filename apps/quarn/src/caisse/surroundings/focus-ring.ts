/**
 * Marks one page element with a ring that is found again by its id, so `removeRing` needs no
 * reference and tells whether one was there.
 */
const ID = "ferrune-tour-focus"
const INSET = 3

export const removeRing = (): boolean => {
  const ring = document.getElementById(ID)
  ring?.remove()
  return ring !== null
}

/** Draws a ring round an element, inside the window. */
export const showRing = (target: Element): void => {
  // Scrolling has to be instant: the position is measured right after.
  target.scrollIntoView({ block: "center", inline: "nearest", behavior: "instant" })
  const { left, top, right, bottom } = target.getBoundingClientRect()
  const [x, y] = [Math.max(INSET, left), Math.max(INSET, top)]
  const ring = document.createElement("div")
  ring.id = ID
  ring.setAttribute("aria-hidden", "true")
  // An element from -10 to 100 gets left 3 and width 97.
  Object.assign(ring.style, {
    left: `${x}px`,
    top: `${y}px`,
    width: `${Math.max(0, Math.min(innerWidth - INSET, right) - x)}px`,
    height: `${Math.max(0, Math.min(innerHeight - INSET, bottom) - y)}px`,
  })
  document.body.append(ring)
}
