const CLICKS = ["click", "dblclick", "auxclick", "contextmenu"] as const

/**
 * The browser hides what moves in a transition from the pointer. A press ends the transition instead, and its click
 * goes to what really lies there: whoever closes one tab after the other must not wait for the rows.
 */
export const passPresses = (transition: ViewTransition): void => {
  const pressed = (press: PointerEvent) => {
    transition.skipTransition()
    const hidden = document.elementFromPoint(press.clientX, press.clientY)
    if (hidden !== null && hidden !== press.target) redirectClick(hidden)
  }
  document.addEventListener("pointerdown", pressed, { capture: true })
  transition.finished.finally(() => document.removeEventListener("pointerdown", pressed, { capture: true }))
}

const redirectClick = (element: Element): void => {
  const ending = new AbortController()
  const { signal } = ending
  const redirect = (event: MouseEvent) => {
    ending.abort()
    event.preventDefault()
    event.stopImmediatePropagation()
    if (element.contains(document.elementFromPoint(event.clientX, event.clientY)))
      element.dispatchEvent(new MouseEvent(event.type, event))
  }
  for (const type of CLICKS) document.addEventListener(type, redirect, { capture: true, signal })
  document.addEventListener("pointerdown", () => ending.abort(), { capture: true, signal })
}
