import { mount } from "@ferrune/interface/runtime"

/** Some systems move the mouse to where a finger comes down, just before they tell of the finger. */
const SEEN_AFTER_MS = 100

/** A finger brings up a row's × and would press it with the same tap, unseen: that tap is the row's. */
export const PressSeen = mount("tabs/PressSeen", (element, _: {}) => {
  const ending = new AbortController()
  const listen = (type: string, listener: (event: never) => void) =>
    element.addEventListener(type, listener as EventListener, { capture: true, signal: ending.signal })
  let hovered: Element | null = null
  let since = 0
  let seen: Element | null = null
  const hover = (row: Element | null, { timeStamp }: Event) => {
    if (row !== hovered) since = timeStamp
    hovered = row
  }
  listen("mouseover", (event: MouseEvent) => hover((event.target as Element).closest(".row, .part"), event))
  listen("mouseout", (event: MouseEvent) => {
    if (!element.contains(event.relatedTarget as Node | null)) hover(null, event)
  })
  listen("pointerdown", ({ timeStamp }: Event) => {
    seen = timeStamp - since > SEEN_AFTER_MS ? hovered : null
  })
  listen("click", (event: PointerEvent) => {
    const close = (event.target as Element).closest(".close")
    if (close === null || event.pointerType !== "touch" || seen?.contains(close)) return
    event.stopPropagation()
    close.parentElement?.querySelector<HTMLElement>(".select")?.click()
  })
  return { end: () => ending.abort() }
})
