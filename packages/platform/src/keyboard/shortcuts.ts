import type { HostDocument } from "../host/host-document.ts"
import type { KeyPress } from "../shared/keyboard/pressed-key.ts"

const isMac = process.platform === "darwin"

const MODIFIERS: Record<string, "control" | "shift" | "alt" | "meta"> = {
  cmdorctrl: isMac ? "meta" : "control",
  commandorcontrol: isMac ? "meta" : "control",
  cmd: "meta",
  command: "meta",
  super: "meta",
  ctrl: "control",
  control: "control",
  alt: "alt",
  option: "alt",
  shift: "shift",
}

/** Names that menus write for keys, where they differ from those of key events. */
const KEYS: Record<string, string> = {
  plus: "+",
  space: " ",
  left: "arrowleft",
  right: "arrowright",
  up: "arrowup",
  down: "arrowdown",
  return: "enter",
  esc: "escape",
}

const SIGNS: Record<string, string> = { BracketLeft: "[", BracketRight: "]", Comma: ",", Slash: "/" }

type Modifiers = Omit<KeyPress, "key" | "code" | "keyCode">

const nameOf = (key: string, { control, shift, alt, meta }: Modifiers): string =>
  [control && "control", shift && "shift", alt && "alt", meta && "meta", key].filter(Boolean).join(" ")

const parse = (accelerator: string): string => {
  // The key may itself be a plus sign.
  const parts = accelerator.toLowerCase().split(/\+(?=.)/)
  const key = parts.at(-1) ?? ""
  const modifiers = { control: false, shift: false, alt: false, meta: false }
  for (const part of parts.slice(0, -1)) {
    const modifier = MODIFIERS[part]
    if (modifier === undefined) throw new Error(`"${accelerator}" is no accelerator`)
    modifiers[modifier] = true
  }
  return nameOf(KEYS[key] ?? key, modifiers)
}

/**
 * What the key at that place is on an American keyboard. It stands in for letters of other scripts and for what is on a
 * digit's key; Latin letters and signs lie elsewhere from one keyboard to the next, and mean what they are.
 */
const americanKey = ({ key, code }: KeyPress): string | undefined => {
  if (/^(Digit|Numpad)\d$/.test(code)) return code.at(-1)
  if (code === "Equal" && key === "+") return "="
  const isOtherScript = /^\p{L}$/u.test(key) && !/\p{Script=Latin}/u.test(key)
  if (!isOtherScript) return undefined
  return code.startsWith("Key") ? code.slice(-1).toLowerCase() : SIGNS[code]
}

/** What stands on the key even where it types a sign: Czech digits, and some letters of Hebrew and Arabic keyboards, do. */
const nameOnKey = ({ code, keyCode = 0, shift }: KeyPress): string | undefined => {
  if (code.startsWith("Key") && keyCode >= 65 && keyCode <= 90) return String.fromCharCode(keyCode).toLowerCase()
  return code.startsWith("Digit") && !shift ? code.at(-1) : undefined
}

/** The keys that a press may mean, the likeliest first. */
export const keysOf = (press: KeyPress): ReadonlyArray<string> =>
  [nameOnKey(press), press.key.toLowerCase(), americanKey(press)].filter((key) => key !== undefined)

/** On some keyboards a sign needs Shift, which is then no part of the shortcut. */
const meaningsOf = (press: KeyPress): ReadonlyArray<string> => {
  const isSign = /^[^\p{L}\d ]$/u.test(press.key)
  return [
    ...keysOf(press).map((key) => nameOf(key, press)),
    ...(isSign ? [nameOf(press.key, { ...press, shift: false })] : []),
  ]
}

/** The application's keyboard shortcuts, written as in menus: "CmdOrCtrl+Shift+T". */
export class Shortcuts {
  #runs: ReadonlyMap<string, () => void> = new Map()
  /** Control goes down, which may begin a shortcut or a zoom by wheel. */
  onControl: (() => void) | undefined
  /** While a shortcut runs: the window's document where its key was pressed. */
  heardIn: HostDocument | undefined

  /** Replaces all of them. Of two that are the same the first one runs. */
  set(shortcuts: ReadonlyArray<{ readonly accelerator: string; readonly run: () => void }>): void {
    this.#runs = new Map(shortcuts.map(({ accelerator, run }) => [parse(accelerator), run] as const).reverse())
  }

  /** Runs what the press means; false when it means nothing. */
  run(press: KeyPress, heardIn?: HostDocument): boolean {
    if (press.key === "Control") this.onControl?.()
    const run = this.#find(press)
    this.heardIn = heardIn
    try {
      run?.()
    } finally {
      this.heardIn = undefined
    }
    return run !== undefined
  }

  #find(press: KeyPress): (() => void) | undefined {
    for (const meaning of meaningsOf(press)) {
      const run = this.#runs.get(meaning)
      if (run) return run
    }
    return undefined
  }
}
