/** A page may have its field lose the keyboard on purpose. */
const MOST_TRIES = 3

/**
 * In a frame Chromium heeds no `autofocus`, and it forgets the field that has the keyboard when the window gives that to the frame.
 * Once the user does something here, the keyboard is theirs.
 */
export const keepField = (): void => {
  const user = new AbortController()
  const { signal } = user
  let field: HTMLElement | undefined
  let tries = 0
  const focusField = () => {
    if (signal.aborted || !document.hasFocus() || document.activeElement !== document.body) return
    const wanted = field ?? document.querySelector<HTMLElement>("[autofocus]")
    if (wanted && ++tries <= MOST_TRIES) wanted.focus()
  }
  const changes = new MutationObserver(() => field ?? focusField())
  changes.observe(document, { childList: true, subtree: true })
  signal.addEventListener("abort", () => changes.disconnect())
  const note = ({ target }: Event) => {
    field = target as HTMLElement
  }
  document.addEventListener("focusin", note, { signal })
  // Chromium refuses it as long as the keyboard is elsewhere, and many ask before they are shown.
  const { focus } = HTMLElement.prototype
  HTMLElement.prototype.focus = function (options) {
    if (!document.hasFocus()) field = this
    focus.call(this, options)
  }
  document.addEventListener("focusout", () => setTimeout(focusField), { signal })
  addEventListener("focus", focusField, { signal })
  for (const name of ["pointerdown", "keydown"]) addEventListener(name, () => user.abort(), { capture: true, signal })
}
