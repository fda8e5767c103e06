import { setTimeout as wait } from "node:timers/promises"
import type { Protocol } from "devtools-protocol"
import type { DrivenBrowser } from "./driver.ts"

const MODIFIERS: Record<string, number> = { Alt: 1, Ctrl: 2, Shift: 8 }
const CODES: Record<string, string> = { ",": "Comma", "/": "Slash", "=": "Equal", "-": "Minus" }
const NUMBERS: Record<string, number> = {
  Comma: 188,
  Slash: 191,
  Equal: 187,
  Minus: 189,
  Tab: 9,
  Escape: 27,
  Enter: 13,
  Backspace: 8,
  ArrowDown: 40,
}
const TYPING_PAUSE_MS = 60
const LET_GO_WITHIN_MS = 1_000
const MEDIA: Record<string, number> = { BrowserRefresh: 168, BrowserHome: 172 }

const keyOf = (keys: string) => {
  const names = keys.split("+")
  const name = names.at(-1) ?? ""
  const modifiers = names.slice(0, -1).reduce((sum, modifier) => sum + (MODIFIERS[modifier] ?? 0), 0)
  const code = /^[A-Z]$/.test(name) ? `Key${name}` : /^\d$/.test(name) ? `Digit${name}` : (CODES[name] ?? name)
  const key = /^[A-Z]$/.test(name) && !keys.includes("Shift") ? name.toLowerCase() : name
  const functionKey = /^F(\d+)$/.exec(name)
  const windowsVirtualKeyCode = functionKey
    ? 111 + Number(functionKey[1])
    : (NUMBERS[code] ?? MEDIA[code] ?? name.charCodeAt(0))
  // Without a native code, Chromium itself would never look at the key.
  return { key, code, modifiers, windowsVirtualKeyCode, nativeVirtualKeyCode: 1 }
}

type KeyEvent = Pick<Protocol.Input.DispatchKeyEventRequest, "type" | "key" | "code" | "text">

/** One letter after the other for as long as the work takes. Gives what has to be in the field then. */
export const typeWhile = async (work: Promise<unknown>, send: (key: KeyEvent) => unknown): Promise<string> => {
  let typed = ""
  for (const isDone = work.then(() => true); !(await Promise.race([isDone, wait(TYPING_PAUSE_MS)])); ) {
    const key = String.fromCharCode(97 + (typed.length % 26))
    typed += key
    const pressed = { key, code: `Key${key.toUpperCase()}` }
    await send({ ...pressed, type: "keyDown", text: key })
    void send({ ...pressed, type: "keyUp" })
  }
  return typed
}

/** Keys and clicks as the window gets them from a person. */
export const userOf = (browser: () => DrivenBrowser, window = 0) => {
  const send = (method: string, parameters: object) => browser().ask({ _tag: "Input", method, parameters, window })
  const stroke = (down: string, key: object) => [
    { ...key, type: down },
    { ...key, type: "keyUp" },
  ]
  /** Chromium tells of a fault, or nothing at all, when what heard the key is gone before it is let go. */
  const letGo = (key: object) => {
    const isUp = send("Input.dispatchKeyEvent", { ...key, type: "keyUp" }).catch(() => {})
    return Promise.race([isUp, wait(LET_GO_WITHIN_MS)])
  }
  const strokesOf = (text: string) => [...text].flatMap((key) => stroke("keyDown", { key, text: key }))
  /** All at once, without waiting for any key to be dealt with. */
  const rush = (events: ReadonlyArray<object>) =>
    Promise.all(events.map((event) => send("Input.dispatchKeyEvent", event)))

  return {
    /** For example "Ctrl+Shift+T". */
    press: async (keys: string): Promise<void> => {
      const key = keyOf(keys)
      await send("Input.dispatchKeyEvent", { ...key, type: "rawKeyDown" })
      await letGo(key)
    },
    type: (text: string) => rush(strokesOf(text)),
    typeWhile: (work: Promise<unknown>) => typeWhile(work, (key) => send("Input.dispatchKeyEvent", key)),
    typeAfter: (keys: string, text: string) => rush([...stroke("rawKeyDown", keyOf(keys)), ...strokesOf(text)]),
    move: (x: number, y: number) => send("Input.dispatchMouseEvent", { type: "mouseMoved", x, y }),
    click: async (x: number, y: number, button = "left"): Promise<void> => {
      for (const type of ["mousePressed", "mouseReleased"])
        await send("Input.dispatchMouseEvent", { type, x, y, button, clickCount: 1 })
    },
  }
}

/** Where an element of a page lies in the window. */
export const boxInWindow = async (browser: DrivenBrowser, tab: string, element: string): Promise<DOMRect> => {
  const boxOf = (found: string) => `${found}.getBoundingClientRect().toJSON()`
  const box = (await browser.runInPage(tab, boxOf(`document.querySelector(${JSON.stringify(element)})`))) as DOMRect
  const page = (await browser.run(boxOf(`document.querySelector(".pane")`))) as DOMRect
  return { ...box, x: page.x + box.x, y: page.y + box.y }
}
