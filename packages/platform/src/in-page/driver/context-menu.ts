import { menuTargetOf } from "../../shared/menu-target.ts"
import type {} from "./driver.ts"
import { focusedElement } from "./focused-element.ts"

/** Which events are the user's is for the caller to say. */
export const describeMenus = (isUsers = ({ isTrusted }: Event) => isTrusted): void => {
  const { listen, on, send } = ferrune
  let focused: Element | null = null
  listen(window, "contextmenu", (event: MouseEvent) => {
    if (!isUsers(event)) return
    focused = focusedElement()
    send("menu", menuTargetOf(event), "latest")
  })
  // A finger that rests opens a menu. A drag that began with that would take the next tap from it.
  let isFinger = false
  listen(window, "pointerdown", ({ pointerType }: PointerEvent) => {
    isFinger = pointerType === "touch"
  })
  listen(window, "dragstart", (event: DragEvent) => {
    const isPages = event.target instanceof Element && event.target.closest('[draggable="true"]') !== null
    if (isFinger && !isPages) event.preventDefault()
  })
  on("refocus", () => (focused as HTMLElement | null)?.focus({ preventScroll: true }))
}
