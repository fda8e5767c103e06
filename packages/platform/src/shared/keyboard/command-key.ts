import { TO_CHROMIUM } from "./signs.ts"

/** Whether Chromium or the application may act on a key, unlike those that type and edit. */
export const isCommandKey = (event: KeyboardEvent): boolean => {
  const EDITING = /^(a|b|c|i|v|x|y|z|backspace|delete|insert|enter|home|end|arrow\w+)$/
  const SHIFTED_EDITING = /^(v|z|enter|home|end|arrow\w+)$/
  const BARE = /^(F\d+|Browser\w+|Launch\w+|Zoom\w+|GoBack|GoHome|New|Close|Print|Open|Save|Find|Help)$/
  const MODIFIER = /^(Control|Shift|Alt|Meta|AltGraph|CapsLock|NumLock|Dead|Process|Unidentified)$/
  const { key, keyCode, ctrlKey, metaKey, altKey, shiftKey, isComposing } = event
  if (isComposing || key === TO_CHROMIUM || MODIFIER.test(key) || event.getModifierState("AltGraph")) return false
  // It opens the menu of what has the keyboard, like the key that most keyboards have for that.
  if (key === "F10" && shiftKey && !ctrlKey && !metaKey && !altKey) return false
  if (BARE.test(key) || (key === "Escape" && shiftKey)) return true
  // On a Mac, Option types characters.
  if (!ctrlKey && !metaKey) return altKey && !navigator.platform.startsWith("Mac")
  // The number tells the Latin letter on a keyboard of any script.
  const name = keyCode >= 65 && keyCode <= 90 ? String.fromCharCode(keyCode) : key
  return altKey || !(shiftKey ? SHIFTED_EDITING : EDITING).test(name.toLowerCase())
}
