import { isCommandKey } from "../../shared/keyboard/command-key.ts"
import { keepKeys, type Loan } from "../../shared/keyboard/kept-keys.ts"
import type {} from "../driver/driver.ts"
import { focusedElement } from "../driver/focused-element.ts"
import { awaitOwner } from "./awaited-owner.ts"
import { handKeyboardOn } from "./returning-keyboard.ts"
import { keepUsersClipboard } from "./users-clipboard.ts"
import { noteUsersText } from "./users-text.ts"

/**
 * Keys that Chromium or the application may act on go to the main process before the page sees them. Those that the
 * application doesn't use come back, as keys that Chromium itself leaves alone, and the page says whether it used them.
 */
export const holdKeys = (): void => {
  const { listen, on, push, send } = ferrune
  const keys = keepKeys(
    "Page",
    (key) => {
      push("typed", key)
      if (!key.isStray) owner.isKept()
    },
    (probe) => push("probe", { ...probe, isPassing: ferrune.receive("handsKeyboardOn") === true }),
  )
  on("lend", (loan: Loan) => keys.lend({ ...loan, home: loan.isBorrower ? null : window }))
  on("releaseKeys", keys.release)
  on("takeBack", keys.leave)
  const noteUsersKey = keepUsersClipboard()
  let hasToldPress = false
  /** What follows from a program's act is the program's, until the user does something here. */
  let isUsersTurn = false
  on("programActed", () => {
    hasToldPress = false
    isUsersTurn = false
  })
  for (const type of ["mousedown", "drop"])
    listen(window, type, ({ isTrusted }: Event) => {
      if (isTrusted && !keys.isLent()) isUsersTurn = true
    })
  const owner = awaitOwner(keys)
  handKeyboardOn()
  listen(window, "mousedown", keys.hideNothing)
  // Last of all: our own listeners still hear it, and only the page doesn't.
  for (const type of ["focus", "focusin", "blur", "focusout"]) listen(window, type, keys.hideAbsence)

  const hold = (event: KeyboardEvent): void => {
    if (!isCommandKey(event) && (event.key !== "Escape" || event.isComposing)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    push("key", keys.describe(event))
  }

  // Chromium would zoom the interface. The listener slows down scrolling, so it is there only while Control is down.
  let zooming: AbortController | undefined
  const stopZooming = () => {
    zooming?.abort()
    zooming = undefined
  }
  const zoom = (event: WheelEvent): void => {
    if (!event.ctrlKey) stopZooming()
    if (!event.isTrusted || !event.ctrlKey || event.defaultPrevented) return
    event.preventDefault()
    if (event.deltaY !== 0) send("wheelZoom", event.deltaY < 0)
  }
  const awaitZoom = () => {
    if (zooming) return
    zooming = new AbortController()
    window.addEventListener("wheel", zoom, { passive: false, signal: zooming.signal })
  }
  on("control", awaitZoom)

  const noteTyping = noteUsersText(() => isUsersTurn)

  /** The document that Chromium makes for a film sends its player each key a second time. */
  const heard = new WeakSet<KeyboardEvent>()

  // The only listeners of ours that every key passes.
  listen(window, "keypress", keys.hearCharacter)
  listen(window, "keyup", (event: KeyboardEvent) => {
    if (!event.isTrusted) return
    owner.comesUp(event)
    keys.ownerOf(event)
    if (event.key === "Control") stopZooming()
  })
  listen(window, "keydown", (event: KeyboardEvent) => {
    if (!event.isTrusted || heard.has(event)) return
    heard.add(event)
    const whose = keys.ownerOf(event)
    if (whose === "Nobody") return
    if (whose !== "Program") isUsersTurn = true
    if (whose !== "Program" && !hasToldPress) {
      hasToldPress = true
      noteUsersKey()
      push("pressed", { at: Date.now() - performance.now() + event.timeStamp, by: "Keyboard" })
    }
    const { key } = event
    if (key === "Enter" || key === " " || key === "Delete") push("acted", true)
    if (whose === "User") hold(event)
    if (typeof whose === "number") {
      push("keyHeard", whose)
      setTimeout(() => push(event.defaultPrevented ? "keyUsed" : "keyUnused", whose))
    }
    if (whose !== "Program" && key === "Tab")
      setTimeout(() => focusedElement() === document.body && push("tabbedOut", Date.now()))
    if (whose !== "Program") {
      owner.goesDown(event)
      noteTyping(event)
    }
    if (key !== "Control" || zooming) return
    awaitZoom()
    // The pointer may be in another frame.
    send("control", true, "latest")
  })
}
