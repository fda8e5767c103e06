/**
 * Closes modal dialogs that aren't rendered: at the start, on toggle events, which are captured
 * because they don't bubble, and when a dialog's size changes.
 */
const closeIfRemoved = (dialog: Element) => {
  if (dialog.matches("dialog:modal") && !dialog.checkVisibility()) (dialog as HTMLDialogElement).close()
}
// The boost's style may come only after the dialog.
const sizes = new ResizeObserver((changes) => changes.forEach(({ target }) => closeIfRemoved(target)))
const look = () => {
  for (const dialog of document.querySelectorAll("dialog:modal")) {
    sizes.observe(dialog)
    closeIfRemoved(dialog)
  }
}
addEventListener("toggle", look, true)
look()
