/** A key as a document heard it, with the members of its event that tell which one it was. */
export interface KeyPress {
  readonly key: string
  readonly code: string
  readonly control: boolean
  readonly shift: boolean
  readonly alt: boolean
  readonly meta: boolean
}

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

type Modifiers = Omit<KeyPress, "key" | "code">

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

/** The shortcuts that a press may mean, the likeliest first: keyboards differ in where their signs lie. */
const meaningsOf = (press: KeyPress): ReadonlyArray<string> => {
  const key = press.key.toLowerCase()
  const [, engraved] = /^(?:Key|Digit|Numpad)(\w)$/.exec(press.code) ?? []
  const isSign = key.length === 1 && !/[a-z0-9 ]/.test(key)
  return [
    nameOf(key, press),
    ...(engraved ? [nameOf(engraved.toLowerCase(), press)] : []),
    ...(isSign ? [nameOf(key, { ...press, shift: false })] : []),
  ]
}

/** The application's keyboard shortcuts, written as in menus: "CmdOrCtrl+Shift+T". */
export class Shortcuts {
  #runs: ReadonlyMap<string, () => void> = new Map()
  /** Control goes down, which may begin a shortcut or a zoom by wheel. */
  onControl: (() => void) | undefined

  /** Replaces all of them. Of two that are the same the first one runs. */
  set(shortcuts: ReadonlyArray<{ readonly accelerator: string; readonly run: () => void }>): void {
    this.#runs = new Map(shortcuts.map(({ accelerator, run }) => [parse(accelerator), run] as const).reverse())
  }

  has(press: KeyPress): boolean {
    return this.#find(press) !== undefined
  }

  /** Runs what the press means; false when it means nothing. */
  run(press: KeyPress): boolean {
    if (press.key === "Control") this.onControl?.()
    const run = this.#find(press)
    run?.()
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
