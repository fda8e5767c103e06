import { isCommandKey } from "../shared/keyboard/command-key.ts"
import type { KeyPress } from "../shared/keyboard/pressed-key.ts"
import { isTaken } from "../shared/keyboard/taken-keys.ts"

// Runs in frames of other origins in our documents, and in Chromium's print preview. What these leave to Chromium, it does to
// the whole window: it zooms that, opens others, and shows its own menu.

declare global {
  var ferruneKey: ((key: string) => void) | undefined
}

const isPreview = /^chrome(-untrusted)?:$/.test(location.protocol)

addEventListener(
  "keydown",
  (event) => {
    // In the preview an arrow opens the list of a field.
    if (!event.isTrusted || !isCommandKey(event) || (isPreview && (isTaken(event) || event.key.startsWith("Arrow"))))
      return
    const { key, code, ctrlKey: control, shiftKey: shift, altKey: alt, metaKey: meta } = event
    const tell = () =>
      globalThis.ferruneKey?.(JSON.stringify({ key, code, control, shift, alt, meta } satisfies KeyPress))
    // One that was taken from Chromium is sent here, and the document may use it first.
    if (isTaken(event)) return void setTimeout(() => event.defaultPrevented || tell())
    event.preventDefault()
    tell()
  },
  { capture: true },
)

if (!isPreview) {
  // Pages of extensions have no other menu to copy and paste with.
  if (location.protocol !== "chrome-extension:")
    addEventListener("contextmenu", (event) => event.preventDefault(), { capture: true })
  addEventListener("wheel", (event) => event.ctrlKey && event.preventDefault(), { capture: true, passive: false })
}
