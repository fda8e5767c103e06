import { focus, hasModal } from "./modal.ts"
import { emit } from "./registry.ts"

/** It hangs in full screen and hears neither Escape nor F11, so the window has its keyboard. */
let silent: HTMLElement | undefined

export const takeKeyboardFrom = (page: HTMLElement): void => {
  if (hasModal() || document.activeElement !== page) return
  silent = page
  page.blur()
  window.focus()
}

export const giveKeyboardBack = (page: HTMLElement): void => {
  if (silent !== page) return
  silent = undefined
  if (!hasModal() && document.activeElement === document.body) focus(page)
}

addEventListener(
  "keydown",
  (event) => {
    // F11 is a shortcut of the application, which hears it from here.
    if (!event.isTrusted || event.key !== "Escape" || silent === undefined) return
    event.preventDefault()
    event.stopImmediatePropagation()
    emit("fullScreen.leave")
  },
  { capture: true },
)
