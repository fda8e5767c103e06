import { mount } from "@ferrune/interface/runtime"

/** Some systems move the mouse to where a finger comes down, just before they tell of the finger. */
const SEEN_AFTER_MS = 100
/** The second tap of a double tap is the row's too. */
const SEEN_AFTER_TAP_MS = 500

/** A finger brings up a row's × and would press it with the same tap, unseen: that tap is the row's. */
export const PressSeen = mount("tabs/PressSeen", (element, _: {}) => {
  const ending = new AbortController()
  const listen = (type: string, listener: (event: never) => void) =>
    element.addEventListener(type, listener as EventListener, { capture: true, signal: ending.signal })
  let hovered: Element | null = null
  let since = 0
  let seenAfter = SEEN_AFTER_MS
  let seen: Element | null = null
  const hover = (row: Element | null, { timeStamp }: Event) => {
    if (row === hovered) return
    hovered = row
    since = timeStamp
    seenAfter = SEEN_AFTER_MS
  }
  listen("mouseover", (event: MouseEvent) => hover((event.target as Element).closest(".row, .part"), event))
  listen("mouseout", (event: MouseEvent) => {
    if (!element.contains(event.relatedTarget as Node | null)) hover(null, event)
  })
  listen("pointerdown", ({ timeStamp }: Event) => {
    seen = timeStamp - since > seenAfter ? hovered : null
  })
  listen("click", (event: PointerEvent) => {
    const target = event.target as Element
    if (event.pointerType !== "touch" || seen?.contains(target)) return
    // A finger that closes tab after tab taps again and again: the row that comes under it can be closed sooner.
    if (event.detail === 1) seenAfter = SEEN_AFTER_TAP_MS
    const close = target.closest(".close")
    if (close === null) return
    event.stopPropagation()
    close.parentElement?.querySelector<HTMLElement>(".select")?.click()
  })
  return { end: () => ending.abort() }
})
