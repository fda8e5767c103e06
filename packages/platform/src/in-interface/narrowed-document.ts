// Runs in frames of other origins in our documents, before anything of theirs and in their own world. It runs anew in every frame that
// they make, and asks nothing that they can replace.

import { frameInWindow } from "../shared/frame-in-window.ts"

type Method = (this: unknown, ...args: ReadonlyArray<unknown>) => unknown

const PAUSE_MS = 50
const GETS_KEYBOARD_WITHIN_MS = 1_000

const { Event, setTimeout } = globalThis
const { apply } = Reflect
const { toLowerCase } = String.prototype
const { dispatchEvent } = EventTarget.prototype
const getterOf = (holder: object, name: string) => Object.getOwnPropertyDescriptor(holder, name)?.get as Method
const isActivated = getterOf(UserActivation.prototype, "isActive")
const viewOf = getterOf(Document.prototype, "defaultView")
const viewportOf = getterOf(globalThis, "visualViewport")
const documents = Document.prototype as unknown as Record<"open" | "write" | "writeln" | "execCommand", Method>

// No content policy keeps a frame from calling other machines this way. Pages of extensions may.
if (location.protocol !== "chrome-extension:")
  for (const name of ["RTCPeerConnection", "webkitRTCPeerConnection"]) Reflect.deleteProperty(globalThis, name)

const ownOrigin = getterOf(globalThis, "origin")

/** A frame can be gone before its message arrives, which then has no source: only its origin still tells whose it was. */
const isFromHere = ({ isTrusted, source, origin }: MessageEvent): boolean => {
  if (!isTrusted || (origin !== "null" && origin === apply(ownOrigin, globalThis, []))) return true
  if (source === null || !("parent" in source)) return source !== null
  return source === top || frameInWindow(source) === frameInWindow(window)
}

// What lies side by side in our window has nothing to say to each other.
const keepStrangersOut = () =>
  addEventListener("message", (event) => isFromHere(event) || event.stopImmediatePropagation(), { capture: true })
keepStrangersOut()
visualViewport?.addEventListener("ferrunerewritten", keepStrangersOut)

// A document that is written anew loses all listeners. Ours come back at once (`foreign-document.ts`).
for (const name of ["open", "write", "writeln"] as const) {
  const native = documents[name]
  documents[name] = function (...args) {
    const given = apply(native, this, args)
    const view = apply(viewOf, this, [])
    if (view) apply(dispatchEvent, apply(viewportOf, view, []), [new Event("ferrunerewritten")])
    return given
  }
}

// Chromium would lay its dialogs over the whole window, whichever page is shown. To print is up to the user.
const { print, navigator } = globalThis
const { execCommand } = documents
const { userActivation } = navigator
const mayPrint = () => apply(isActivated, userActivation, [])
documents.execCommand = function (name, ...args) {
  const command = apply(toLowerCase, `${name}`, [])
  return (command !== "print" || mayPrint()) && apply(execCommand, this, [command, ...args])
}
Object.assign(globalThis, {
  alert: () => {},
  confirm: () => false,
  prompt: () => null,
  print: () => void (mayPrint() && print()),
})

// Chromium lets them exchange what the user copied, wherever the keyboard is.
const hasKeyboard = () => apply(dispatchEvent, visualViewport, [new Event("ferruneasked", { cancelable: true })])
const clipboards = globalThis.Clipboard?.prototype as unknown as Record<"write" | "writeText", Method> | undefined
for (const name of ["write", "writeText"] as const) {
  const native = clipboards?.[name]
  if (!clipboards || !native) continue
  clipboards[name] = async function (...args) {
    for (let waited = 0; !hasKeyboard(); waited += PAUSE_MS) {
      if (waited >= GETS_KEYBOARD_WITHIN_MS) throw new DOMException("Document is not focused.", "NotAllowedError")
      await new Promise((resolve) => setTimeout(resolve, PAUSE_MS))
    }
    return apply(native, this, args)
  }
}

// To these our window is a tab like others, which any extension could end. They stay empty: Chromium gives the same ones to whoever
// deletes them.
const { chrome } = globalThis as {
  chrome?: Record<"tabs" | "windows" | "runtime", Record<string, unknown> | undefined>
}
for (const name of ["tabs", "windows"] as const)
  for (const method in chrome?.[name]) Reflect.deleteProperty(chrome[name]!, method)
// A frame's first, blank document hands its window on to the next one. There Chromium adds its own without a word to us, except where
// something stands that nobody can take away.
if (chrome && !chrome.tabs) {
  for (const name of ["tabs", "windows"])
    Object.defineProperty(chrome, name, { value: {}, enumerable: true, writable: true })
  Object.defineProperty(globalThis, "chrome", { value: chrome, configurable: false, writable: false })
}
// Chromium would open that page whenever it lets go of the extension, which it also does as a private profile closes.
if (chrome?.runtime) Reflect.deleteProperty(chrome.runtime, "setUninstallURL")
