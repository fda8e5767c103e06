const MODIFIERS = ["Ctrl", "Alt", "Shift"]

const KEY_SYMBOLS: Readonly<Partial<Record<string, string>>> = {
  "⌘": "Ctrl",
  "⌃": "Ctrl",
  "⌥": "Alt",
  "⇧": "Shift",
  "⌫": "Backspace",
  "⇥": "Tab",
}

/** Control is the key for everything there: with a digit it is a tab, and with a plus sign it zooms. */
const OTHER_KEYS: Readonly<Partial<Record<string, ReadonlyArray<string>>>> = {
  "⌃⌘F": ["F11"],
  "⌃1–9": ["Ctrl", "Alt", "1–9"],
  "⌃⇧=": ["Ctrl", "Alt", "="],
}

/** The key caps of a shortcut that is written with the symbols of macOS. */
export const shortcutKeys = (characters: ReadonlyArray<string>, mac: boolean): ReadonlyArray<string> => {
  if (mac) return characters
  const other = OTHER_KEYS[characters.join("")]
  if (other !== undefined) return other
  const keys = characters.map((character) => KEY_SYMBOLS[character] ?? character)
  return [...MODIFIERS.filter((key) => keys.includes(key)), ...keys.filter((key) => !MODIFIERS.includes(key))]
}

export const shortcutCaps = (shortcut: string, mac: boolean): ReadonlyArray<string> => shortcutKeys([...shortcut], mac)

export const shortcutText = (shortcut: string, mac: boolean): string =>
  mac ? shortcut : shortcutCaps(shortcut, mac).join("+")

/** Keys as caps, read out as one phrase. */
export const keyCaps = (keys: ReadonlyArray<string>, phrase = keys.join("+")) => (
  <span class="keys" role="img" aria-label={phrase}>
    {keys.map((key) => (
      <kbd key={key}>{key}</kbd>
    ))}
  </span>
)

export const shortcutKeyCaps = (shortcut: string, mac: boolean) =>
  keyCaps(shortcutCaps(shortcut, mac), shortcutText(shortcut, mac))
