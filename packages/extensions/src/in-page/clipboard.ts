import type { Call } from "./calls.ts"

interface ClipboardRights {
  readonly read: boolean
  readonly write: boolean
  /** It is there also where the page around isn't secure, which Chromium knows only of its own extension pages. */
  readonly always: boolean
}

/** Chromium would ask the user in the name of the page around, since it knows of no extension there. */
export const useOwnClipboard = (call: Call, { read, write, always }: ClipboardRights): void => {
  const own = {
    ...(read && { readText: () => call("clipboard.readText", []) }),
    ...(write && { writeText: async (text: string) => void (await call("clipboard.writeText", [String(text)])) }),
  }
  if (navigator.clipboard) Object.assign(navigator.clipboard, own)
  else if (always) Object.defineProperty(navigator, "clipboard", { value: own, configurable: true })
}
