import type { NativePage } from "../page/page.ts"
import type { HeldKey } from "../shared/keyboard/pressed-key.ts"
import { isReserved } from "./hear-taken-keys.ts"
import { keyboardOf } from "./keyboard.ts"
import { keysOf } from "./shortcuts.ts"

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
  const isSettled =
    (key.key === "Escape" && page.freePointer()) ||
    page.handlers.keyDown?.(keyName(key)) ||
    (isReserved(key) && runShortcut())
  if (isSettled) return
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
