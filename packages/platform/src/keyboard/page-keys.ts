import type { DevToolsSession } from "../devtools.ts"
import type { PageFrame } from "../page/frames/frame-tree.ts"
import type { NativePage } from "../page/page.ts"
import { isReserved } from "./reserved-keys.ts"
import type { HeldKey } from "./scripts/keys.ts"
import { type SentKey, sendKey } from "./send-key.ts"
import { keysOf } from "./shortcuts.ts"

const ZOOM_STEPS = [0.3, 0.5, 0.67, 0.75, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3]

/** The key's name for a page's owner. */
const keyName = (held: HeldKey): string =>
  (held.control || held.meta) && !held.shift && !held.alt && keysOf(held).includes("k") ? "FerruneCommand" : held.key

const textOf = ({ key, control, meta }: SentKey): string => {
  if (control || meta) return ""
  if (key === "Enter") return "\r"
  return [...key].length === 1 ? key : ""
}

/** Has a key go down that was kept from where it belongs. */
export const pressAgain = (session: DevToolsSession, key: SentKey): Promise<unknown> => {
  const text = textOf(key)
  return sendKey(session, key, text === "" ? "rawKeyDown" : "keyDown", text)
}

/** Gives the page what was kept from it and turned out to be its own. */
export const typeIntoPage = (session: DevToolsSession, keys: ReadonlyArray<SentKey>): Promise<unknown> =>
  Promise.all(keys.flatMap((key) => [pressAgain(session, key), sendKey(session, key, "keyUp")]))

/**
 * A key that waits outside the page: its owner may take it, then the page, then the application's shortcuts. `frame` is
 * where it was held, unless it was taken before any document.
 */
export const decideKey = (
  page: NativePage,
  key: HeldKey,
  frame: PageFrame | undefined,
  runShortcut: () => boolean,
): void => {
  const session = page.frame?.session
  if (!page.offers.open(key, frame, runShortcut)) return
  const isTaken =
    (key.key === "Escape" && page.freePointer()) ||
    page.handlers.keyDown?.(keyName(key)) ||
    (isReserved(key) && runShortcut())
  const isDeaf = session === undefined || session.isCrashed || page.gaps.isOpen
  if (!isTaken && !isDeaf) return void sendKey(session, key)
  page.offers.close(key)
  if (!isTaken) runShortcut()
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
