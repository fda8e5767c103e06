import type { DevToolsSession } from "../devtools.ts"
import { keysOf } from "../window/shortcuts.ts"
import { unlessGone } from "./answers.ts"
import type { NativePage } from "./page.ts"
import type { HeldKey } from "./scripts/keys.ts"

/** Windows, tabs and the address stay under the user's control, whatever page has the keyboard. */
const RESERVED = new Set(["l", "n", "q", "t", "w", "tab"])
const ZOOM_STEPS = [0.3, 0.5, 0.67, 0.75, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3]

/** The key's name for a page's owner. */
const keyName = (held: HeldKey): string =>
  (held.control || held.meta) && !held.shift && !held.alt && keysOf(held).includes("k") ? "FerruneCommand" : held.key

const isReserved = (held: HeldKey): boolean =>
  held.key === "F11" || ((held.control || held.meta) && keysOf(held).some((key) => RESERVED.has(key)))

/** Sends a held key on into the page, to whatever has the focus there. */
const release = (
  session: DevToolsSession,
  key: HeldKey,
  type: "rawKeyDown" | "keyDown" | "keyUp",
  text = "",
): Promise<unknown> =>
  unlessGone(
    session.send("Input.dispatchKeyEvent", {
      type,
      text,
      key: key.key,
      code: key.code,
      windowsVirtualKeyCode: key.keyCode,
      modifiers: (key.alt ? 1 : 0) | (key.control ? 2 : 0) | (key.meta ? 4 : 0) | (key.shift ? 8 : 0),
      location: key.location,
      autoRepeat: key.isRepeat,
      timestamp: key.time / 1000,
    }),
  )

const textOf = ({ key, control, meta }: HeldKey): string => {
  if (control || meta) return ""
  if (key === "Enter") return "\r"
  return [...key].length === 1 ? key : ""
}

/** Gives the page what was kept from it and turned out to be its own. */
export const typeIntoPage = (session: DevToolsSession, keys: ReadonlyArray<HeldKey>): void => {
  for (const key of keys) {
    const text = textOf(key)
    void release(session, key, text === "" ? "rawKeyDown" : "keyDown", text)
    void release(session, key, "keyUp")
  }
}

/** A key that waits outside the page: its owner may take it, then the page, then the application's shortcuts. */
export const decideKey = (
  session: DevToolsSession,
  key: HeldKey,
  isTaken: (name: string) => boolean,
  runShortcut: (key: HeldKey) => boolean,
): void => {
  if (isTaken(keyName(key)) || (isReserved(key) && runShortcut(key))) return
  void release(session, key, "rawKeyDown")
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
