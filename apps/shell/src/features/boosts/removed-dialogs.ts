import type { Page } from "@ferrune/engine"
import { Effect } from "effect"
import { PICKER_WORLD } from "./element-picker.ts"

/** Runs in the page. Uses nothing from outside itself. */
const closeRemoved = (): void => {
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
}

/** A modal dialog keeps the rest of its page out of reach even when nobody sees it, so those that a boost hides are closed. */
export const closeRemovedDialogs = (page: Page): Effect.Effect<void> =>
  Effect.ignore(page.runIsolated(PICKER_WORLD, `(${closeRemoved})()`))
