import type {} from "./driver.ts"

/** The mouse's back and forward buttons. */
const STEPS: Record<number, -1 | 1> = { 3: -1, 4: 1 }

/** Tells of the document what Chromium has no event for. */
export const observeDocument = (): void => {
  const { listen, push, send } = ferrune
  for (const type of ["focus", "blur"])
    listen(window, type, ({ isTrusted, target }: Event) => {
      if (isTrusted && target === window) send("focused", type === "focus", "latest")
    })
  listen(window, "focus", (event: Event) => {
    const [field] = event.composedPath()
    if (event.isTrusted && field instanceof HTMLInputElement && field.list) send("listed", true, "latest")
  })
  if (document.hasFocus()) send("focused", true, "latest")
  listen(window, "mousedown", (event: Event) => event.isTrusted && send("mouseDown", true, "latest"))
  // What follows from a press comes after the word of it.
  const press = ({ isTrusted, timeStamp }: Event) => {
    if (isTrusted) push("pressed", { at: Date.now() - performance.now() + timeStamp, by: "Pointer" })
  }
  for (const type of ["mousedown", "drop"]) listen(window, type, press)
  listen(window, "mousedown", (event: Event) => event.isTrusted && push("acted", true))
  // Unless the page has a use for them.
  listen(window, "mouseup", (event: MouseEvent) => {
    const step = STEPS[event.button]
    if (event.isTrusted && step) setTimeout(() => event.defaultPrevented || send("step", step))
  })
  listen(document, "DOMContentLoaded", () => send("ready", true))
  if (document.readyState !== "loading") send("ready", true)
  if (window !== top) return
  new PerformanceObserver(() => send("painted", true, "latest")).observe({ type: "paint", buffered: true })
  listen(document, "fullscreenchange", () => send("fullScreen", document.fullscreenElement !== null, "latest"))
}
