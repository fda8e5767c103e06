import type { NativePage } from "../page/page.ts"
import type { HeldKey } from "../shared/keyboard/pressed-key.ts"
import { isReserved } from "./hear-taken-keys.ts"
import { keyboardOf } from "./keyboard.ts"
import { keysOf } from "./shortcuts.ts"

const ZOOM_STEPS = [0.3, 0.5, 0.67, 0.75, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3]

/** The key's name for a page's owner. */
const keyName = (held: HeldKey): string =>
  (held.control || held.meta) && !held.shift && !held.alt && keysOf(held).includes("k") ? "FerruneCommand" : held.key

/**
 * A key that waits outside the page: its owner may take it, then the page, then the application's shortcuts. `runShortcut` is
 * false when it means none.
 */
export const decideKey = (
  page: NativePage,
  key: HeldKey,
  runShortcut: () => boolean,
  pageUsesIt: () => unknown,
): void => {
  const { frame } = page
  const isTaken =
    (key.key === "Escape" && page.freePointer()) ||
    page.handlers.keyDown?.(keyName(key)) ||
    (isReserved(key) && runShortcut())
  if (isTaken) return
  const hearsIt = frame && !frame.session.isCrashed && !page.gaps.isOpen && !keyboardOf(frame.host).holder.hasLeft(page)
  if (!hearsIt) runShortcut()
  else page.offers.make(frame.session, key, { accept: pageUsesIt, decline: runShortcut })
}

/** To the application these keys would mean the page beneath. */
export const runInPopup = (popup: NativePage, held: HeldKey): boolean => {
  const keys = (held.control || held.meta) && !held.alt ? keysOf(held) : []
  if (keys.includes("w")) popup.close()
  else if (keys.includes("r") || held.key === "F5") popup.reload(held.shift)
  else return false
  return true
}

export const nextZoom = (zoom: number, isCloser: boolean): number =>
  (isCloser ? ZOOM_STEPS.find((step) => step > zoom + 0.01) : ZOOM_STEPS.findLast((step) => step < zoom - 0.01)) ?? zoom
