import type { DevToolsSession } from "../devtools.ts"
import { MARK, PROBES, TO_GUEST, TO_INTERFACE, TO_PAGE, TO_PROGRAM, WARNING } from "../shared/keyboard/signs.ts"
import { unlessGone } from "../unless-gone.ts"
import { modifiersOf, type SentKey, sendKey } from "./send-key.ts"

/**
 * Keys that the main process gives to a document. Chromium sends every key to the document that has the keyboard, and
 * that couldn't tell it from the user's. So a mark goes ahead: a key that no keyboard has, coming up, whose character
 * says for whom the next one is. `shared/keyboard/kept-keys.ts` reads it.
 */

const MARKING = { keyCode: MARK, control: false, shift: false, alt: false, meta: false, location: 0, isRepeat: false }

/** `Anyone` gets it as if the user had just typed it. */
type Recipient = "Page" | "Guest" | "Interface" | "Program" | "Anyone" | number

/** Pages say under this number what became of the key. */
export const numbered = (count: number): number => 1 + (count % 2_000)

const signOf = (recipient: Exclude<Recipient, "Anyone">): number => {
  if (recipient === "Program") return TO_PROGRAM
  if (recipient === "Guest") return TO_GUEST
  return recipient === "Interface" ? TO_INTERFACE : TO_PAGE + (recipient === "Page" ? 0 : recipient)
}

/** What tells a key that is given from one that its user presses just then. */
export interface Press {
  readonly code: string
  readonly modifiers: number
  readonly isUp: boolean
}

/** The mark's place says whether the key comes up. */
export const sendMark = (
  session: DevToolsSession,
  recipient: Exclude<Recipient, "Anyone">,
  { code, modifiers, isUp }: Press,
): Promise<unknown> => {
  const mark = { key: String.fromCodePoint(signOf(recipient)), code, modifiers, location: isUp ? 1 : 0 }
  return unlessGone(session.send("Input.dispatchKeyEvent", { type: "keyUp", windowsVirtualKeyCode: MARK, ...mark }))
}

/**
 * Tells the document that has the keyboard that keys were missed there, in time for the next one. Chromium holds back
 * all other words for a page that is on its way to another document.
 */
export const sendWarning = (session: DevToolsSession): Promise<unknown> =>
  sendKey(session, { ...MARKING, key: WARNING, code: "" }, "keyUp")

let probes = 0

/** Settles when Chromium has dealt with it; who hears it tells its key. */
export const sendProbe = (session: DevToolsSession): { readonly key: string; readonly sent: Promise<unknown> } => {
  const key = String.fromCodePoint(PROBES + (probes++ % 2_048))
  return { key, sent: sendKey(session, { ...MARKING, key, code: "" }, "keyUp") }
}

const textOf = ({ key, alt, control, meta }: SentKey): string => {
  // On a Mac, Option types characters.
  if (control || meta || (alt && process.platform !== "darwin")) return ""
  if (key === "Enter") return "\r"
  return [...key].length === 1 ? key : ""
}

interface GivenKey extends SentKey {
  readonly isUp?: boolean
}

export const giveKey = (session: DevToolsSession, key: GivenKey, recipient: Recipient): Promise<unknown> => {
  const { code, isUp = false } = key
  const text = isUp ? "" : textOf(key)
  if (recipient !== "Anyone") void sendMark(session, recipient, { code, isUp, modifiers: modifiersOf(key) })
  return sendKey(session, key, isUp ? "keyUp" : text === "" ? "rawKeyDown" : "keyDown", text)
}
