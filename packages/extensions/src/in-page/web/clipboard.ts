import type { Call } from "../calls.ts"

interface ClipboardRights {
  readonly read: boolean
  readonly write: boolean
  /** It is there also where the page around isn't secure, which Chromium knows only of its own extension pages. */
  readonly always: boolean
}

const selectedText = (): string => {
  const field = document.activeElement
  const isField = field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement
  return isField ? field.value.slice(field.selectionStart ?? 0, field.selectionEnd ?? 0) : String(getSelection())
}

/** The older way, which Chromium lets a page go only just after a click in it. */
const copyAtAnyTime = (write: (text: string) => unknown): void => {
  const native = document.execCommand
  document.execCommand = (command, ...rest) => {
    if (native.call(document, command, ...rest)) return true
    if (!/^copy$/i.test(command)) return false
    const clipboardData = new DataTransfer()
    const event = new ClipboardEvent("copy", { clipboardData, bubbles: true, cancelable: true })
    const isTaken = !(document.activeElement ?? document).dispatchEvent(event)
    const text = isTaken ? clipboardData.getData("text/plain") : selectedText()
    if (text !== "") write(text)
    return text !== ""
  }
}

/** Chromium would ask the user in the name of the page around, since it knows of no extension there. */
export const useOwnClipboard = (call: Call, { read, write, always }: ClipboardRights): void => {
  const writeText = async (text: string) => void (await call("clipboard.writeText", [String(text)]))
  const own = {
    ...(read && { readText: () => call("clipboard.readText", []) }),
    ...(write && { writeText }),
  }
  if (write) copyAtAnyTime((text) => void writeText(text).catch((cause: unknown) => console.error(cause)))
  if (navigator.clipboard) Object.assign(navigator.clipboard, own)
  else if (always) Object.defineProperty(navigator, "clipboard", { value: own, configurable: true })
}
