/**
 * Writes a shortcut in the manner of the platform, with the modifiers first in a fixed order.
 */
const isMac = process.platform === "darwin"

const MODIFIERS = isMac ? ["⌃", "⌥", "⇧", "⌘"] : ["Ctrl", "Alt", "Shift"]

const NAMES: Readonly<Record<string, string>> = {
  CmdOrCtrl: isMac ? "⌘" : "Ctrl",
  ...(isMac && { Cmd: "⌘", Ctrl: "⌃", Alt: "⌥", Shift: "⇧", Backspace: "⌫" }),
  Plus: "+",
  Left: "←",
  Right: "→",
}

/** How a menu writes the keys of a shortcut. */
export const acceleratorText = (accelerator: string): string => {
  const keys = accelerator.split("+").map((key) => NAMES[key] ?? key)
  // On macOS "CmdOrCtrl+Shift+T" gives ⌘, ⇧, T and comes out as "⇧⌘T"; elsewhere it is
  // "Ctrl+Shift+T".
  const order = [...MODIFIERS.filter((key) => keys.includes(key)), ...keys.filter((key) => !MODIFIERS.includes(key))]
  return order.join(isMac ? "" : "+")
}
