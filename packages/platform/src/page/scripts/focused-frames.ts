import type {} from "./driver.ts"

/** Remembers what has the focus here while the keyboard is elsewhere. */
export const keepFocus = (): void => {
  const { on } = ferrune
  let focused: Element | null = null

  const focusAgain = (element: HTMLElement): void => {
    // It still counts as focused though the keyboard has left it.
    if (element.localName === "iframe") element.blur()
    element.focus({ preventScroll: true })
  }

  on("noteFocus", () => {
    focused = document.activeElement
    while (focused?.shadowRoot?.activeElement) focused = focused.shadowRoot.activeElement
    return focused?.localName === "iframe" ? focused : null
  })
  /** A frame of another site hears a moment later that the keyboard has come to it. */
  on("returnFocus", () => {
    if (focused !== null && document.hasFocus()) focusAgain(focused as HTMLElement)
    return document.hasFocus()
  })
}
