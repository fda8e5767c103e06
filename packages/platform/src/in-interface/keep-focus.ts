const FOCUS_IS_LOST_WITHIN_MS = 500

/** A click into an interface document while a page has the keyboard often ends on the window's body instead. */
export const keepFocus = (): void => {
  let pressedAt = Number.NEGATIVE_INFINITY
  let target: HTMLElement | undefined
  const lastGiven = () => parent.document.documentElement.dataset.focusGiven
  let givenBefore: string | undefined
  addEventListener("pointerdown", () => {
    givenBefore = lastGiven()
    pressedAt = performance.now()
    target = undefined
  })
  addEventListener("focusin", (event) => {
    if (event.target instanceof HTMLElement) target = event.target
  })
  const regain = () => {
    window.focus()
    target?.focus({ preventScroll: true })
  }
  // A page that was given the keyboard just before this document takes it away late, without getting it either, and any frame in the
  // window can lead it to the host document. What closes when the keyboard leaves must not hear of that.
  const isLeftWithNobody = () =>
    parent.document.hasFocus() &&
    [frameElement, parent.document.body].includes(parent.document.activeElement) &&
    !document.hasFocus() &&
    frameElement?.checkVisibility({ visibilityProperty: true }) === true
  addEventListener("blur", (event) => {
    if (!event.isTrusted || event.target !== window || !isLeftWithNobody()) return
    event.stopImmediatePropagation()
    setTimeout(() => (isLeftWithNobody() ? regain() : dispatchEvent(new FocusEvent("blur"))))
  })
  addEventListener("blur", () => {
    if (performance.now() - pressedAt > FOCUS_IS_LOST_WITHIN_MS) return
    pressedAt = Number.NEGATIVE_INFINITY
    setTimeout(() => {
      // The click may have opened a dialog or chosen a page, which keeps the keyboard.
      if (parent.document.activeElement?.matches(".modals") || lastGiven() !== givenBefore) return
      regain()
    })
  })
}
