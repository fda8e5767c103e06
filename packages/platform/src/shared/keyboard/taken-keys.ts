/**
 * The shortcuts that are taken before any document hears them, and how each goes on. What they do, and all others, only the
 * application knows (`Shortcuts`).
 */

interface TakenKey {
  /** No page may have it. All others are offered to the page first. */
  readonly isReserved?: true
  /** People go on typing after it without looking. */
  readonly opensField?: true
}

/** Windows and tabs stay under the user's control, and one key for the command bar: a page that took it could draw its own. */
const RESERVED = { isReserved: true } as const

export const TAKEN_KEYS: Readonly<Record<string, TakenKey>> = {
  "Ctrl+W": RESERVED,
  "Ctrl+T": { isReserved: true, opensField: true },
  "Ctrl+L": { opensField: true },
  "Ctrl+N": RESERVED,
  "Ctrl+Q": RESERVED,
  "Ctrl+Tab": RESERVED,
  "Ctrl+Shift+W": RESERVED,
  "Ctrl+Shift+N": RESERVED,
  "Ctrl+Shift+T": RESERVED,
  "Ctrl+Shift+Q": RESERVED,
  "Ctrl+Shift+Tab": RESERVED,
  "Ctrl+D": {},
  "Ctrl+F": { opensField: true },
  "Ctrl+G": {},
  "Ctrl+K": {},
  "Ctrl+O": {},
  "Ctrl+P": {},
  "Ctrl+R": {},
  "Ctrl+S": {},
  "Ctrl+Comma": {},
  "Ctrl+Shift+C": {},
  "Ctrl+Shift+G": {},
  "Ctrl+Shift+J": {},
  "Ctrl+Shift+R": {},
  "Alt+Left": {},
  "Alt+Right": {},
}

const NAMES: Readonly<Record<number, string>> = { 9: "Tab", 37: "Left", 39: "Right", 188: "Comma" }

/** For documents that hear a key before the extension can. */
export const isTaken = ({ keyCode, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent): boolean => {
  const modifiers = [(ctrlKey || metaKey) && "Ctrl", altKey && "Alt", shiftKey && "Shift"].filter(Boolean)
  return [...modifiers, NAMES[keyCode] ?? String.fromCharCode(keyCode)].join("+") in TAKEN_KEYS
}

const lettersOf = (mark: keyof TakenKey): ReadonlyArray<string> =>
  Object.entries(TAKEN_KEYS)
    .filter(([, key]) => key[mark])
    .map(([keys]) => keys.toLowerCase().replace(/.*\+/, ""))

/** Each with Control. */
export const RESERVED_LETTERS = lettersOf("isReserved")
export const FIELD_LETTERS = lettersOf("opensField")

interface Press {
  readonly key: string
  readonly control: boolean
  readonly shift: boolean
  readonly alt: boolean
  readonly meta: boolean
}

export const opensField = ({ key, control, meta, shift, alt }: Press): boolean =>
  (control || meta) && !shift && !alt && FIELD_LETTERS.includes(key.toLowerCase())
