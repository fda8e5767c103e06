/** One key event, in the fields of Chromium's protocol. */
export interface Chord {
  readonly key: string
  /**
   * Empty for a character that is neither a named key, an ASCII letter nor a digit, such as "é".
   */
  readonly code: string
  readonly windowsVirtualKeyCode: number
  /**
   * The bits of MODIFIERS joined with OR: Control+Shift is 2 | 8 = 10.
   */
  readonly modifiers: number
  /**
   * Undefined when a modifier other than Shift is held, or when the key types nothing, as Tab does
   * here.
   */
  readonly text: string | undefined
  /** What the chord does to text where a page would not do it for a key that comes from no keyboard. */
  readonly commands: ReadonlyArray<string>
}

interface Key {
  readonly key: string
  readonly code: string
  readonly keyCode: number
  readonly text?: string
}

/**
 * One bit each, with the values that Chromium's protocol expects, so they must not be renumbered.
 */
const MODIFIERS = { Alt: 1, Control: 2, Meta: 4, Shift: 8 } as const
type Modifier = keyof typeof MODIFIERS

const MODIFIER_NAMES = new Map<string, Modifier>([
  ["alt", "Alt"],
  ["option", "Alt"],
  ["ctrl", "Control"],
  ["control", "Control"],
  ["meta", "Meta"],
  ["cmd", "Meta"],
  ["command", "Meta"],
  ["shift", "Shift"],
])

/**
 * For these keys the code equals the key, except for the space. The text property is left out, not
 * set to undefined, when there is none.
 */
const named = (key: string, keyCode: number, text?: string): Key => ({
  key,
  code: key === " " ? "Space" : key,
  keyCode,
  ...(text !== undefined && { text }),
})

/**
 * The function keys run from F1 at 112 to F12 at 123; a higher one, such as F13, is refused as
 * unknown.
 */
const NAMED: ReadonlyArray<Key> = [
  named("Enter", 13, "\r"),
  named("Tab", 9),
  named("Escape", 27),
  named("Backspace", 8),
  named("Delete", 46),
  named(" ", 32, " "),
  named("ArrowUp", 38),
  named("ArrowDown", 40),
  named("ArrowLeft", 37),
  named("ArrowRight", 39),
  named("Home", 36),
  named("End", 35),
  named("PageUp", 33),
  named("PageDown", 34),
  ...Array.from({ length: 12 }, (_, index) => named(`F${index + 1}`, 112 + index)),
]

const ALIASES = new Map([
  ["return", "Enter"],
  ["esc", "Escape"],
  ["space", " "],
  ["up", "ArrowUp"],
  ["down", "ArrowDown"],
  ["left", "ArrowLeft"],
  ["right", "ArrowRight"],
  ["del", "Delete"],
])

/**
 * A lookup has to match the whole string: Meta first, then the other modifiers, then the key with
 * letters in lower case.
 */
const MAC_COMMANDS = new Map([
  ["Meta+a", "selectAll"],
  ["Meta+c", "copy"],
  ["Meta+x", "cut"],
  ["Meta+v", "paste"],
  ["Meta+z", "undo"],
  ["Meta+Shift+z", "redo"],
])

/**
 * The key code of a letter is that of its upper case, shifted or not: "a" and "A" both give 65,
 * and only Shift decides the case of the key and its text. Other characters are taken as written,
 * so Shift doesn't turn "1" into "!".
 */
const characterKey = (character: string, shifted: boolean): Key => {
  const upper = character.toUpperCase()
  if (/^[a-z]$/i.test(character)) {
    const key = shifted ? upper : character.toLowerCase()
    return { key, code: `Key${upper}`, keyCode: upper.charCodeAt(0), text: key }
  }
  const digit = /^\d$/.test(character)
  return {
    key: character,
    code: digit ? `Digit${character}` : "",
    keyCode: digit ? character.charCodeAt(0) : 0,
    text: character,
  }
}

const keyOf = (name: string, shifted: boolean): Key | undefined => {
  // Names match in any case, and an alias is resolved first: "ESC" becomes "Escape", then "escape"
  // for the search.
  const wanted = (ALIASES.get(name.toLowerCase()) ?? name).toLowerCase()
  const known = NAMED.find(({ key }) => key.toLowerCase() === wanted)
  if (known !== undefined) return known
  // Spreading counts code points, so a character outside the basic plane still counts as one
  // although its length is 2.
  return [...name].length === 1 ? characterKey(name, shifted) : undefined
}

const partsOf = (chord: string): ReadonlyArray<string> => {
  if (chord === "+") return ["+"]
  // A plus sign is both the separator and a key. "Control++" loses its last two characters and
  // gives ["Control", "+"], whereas "Meta+" gives ["Meta", ""] and is later refused for its empty
  // key.
  return chord.endsWith("++") ? [...chord.slice(0, -2).split("+"), "+"] : chord.split("+")
}

const commandOf = (modifiers: ReadonlyArray<Modifier>, { key }: Key): string | undefined => {
  // Moves Meta to the front, so "Shift+Meta+z" is looked up as "Meta+Shift+z". The key is lowered
  // as well, because Shift has already made it "Z".
  const inOrder = [...modifiers.filter((name) => name === "Meta"), ...modifiers.filter((name) => name !== "Meta")]
  return MAC_COMMANDS.get([...inOrder, key.length === 1 ? key.toLowerCase() : key].join("+"))
}

/** Reads a key or chord as people write it ("Enter", "Meta+a"); a text says what is wrong with it. */
export const parseChord = (chord: string, platform: string = process.platform): Chord | string => {
  const parts = partsOf(chord)
  const name = parts.at(-1) ?? ""
  const modifiers: Array<Modifier> = []
  for (const part of parts.slice(0, -1)) {
    const modifier = MODIFIER_NAMES.get(part.toLowerCase())
    if (modifier === undefined) return `Unknown modifier: ${part}`
    modifiers.push(modifier)
  }
  // Has to follow the loop, since Shift may stand anywhere before the key and decides a letter's
  // case.
  const key = keyOf(name, modifiers.includes("Shift"))
  if (key === undefined) return `Unknown key: ${name}`
  const command = platform === "darwin" ? commandOf(modifiers, key) : undefined
  // OR counts a repeated modifier once. With no modifiers `every` is true, so a plain key keeps
  // its text, while Control+a types nothing.
  return {
    key: key.key,
    code: key.code,
    windowsVirtualKeyCode: key.keyCode,
    modifiers: modifiers.reduce((bits, modifier) => bits | MODIFIERS[modifier], 0),
    text: modifiers.every((modifier) => modifier === "Shift") ? key.text : undefined,
    commands: command === undefined ? [] : [command],
  }
}

/** Whether the chord brings what the user copied into the page. */
export const isPaste = (chord: string): boolean => {
  const parsed = parseChord(chord)
  // Compares the code and not the key, so "v" and "V" both count.
  if (typeof parsed === "string" || parsed.code !== "KeyV") return false
  // Either modifier is enough on every platform, and others may be held too: Control+Shift+V has
  // 10, and 10 & 6 is 2.
  return (parsed.modifiers & (MODIFIERS.Control | MODIFIERS.Meta)) !== 0
}
