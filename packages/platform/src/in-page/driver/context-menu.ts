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
    send("menu", { at: Date.now() - performance.now() + event.timeStamp, target: menuTargetOf(event) }, "latest")
  })
  // A finger that rests opens a menu. A drag that began with that would take the next tap from it.
  let isFinger = false
  listen(window, "pointerdown", ({ pointerType }: PointerEvent) => {
    isFinger = pointerType === "touch"
  })
  listen(window, "dragstart", (event: DragEvent) => {
    // Only links, pictures and text carry something already. What a closed shadow tree holds is told by nothing else.
    const isPages =
      event.dataTransfer?.types.length === 0 ||
      event.composedPath().some((node) => node instanceof Element && node.matches('[draggable="true"]'))
    if (isFinger && !isPages) event.preventDefault()
  })
  on("refocus", () => (focused as HTMLElement | null)?.focus({ preventScroll: true }))
}
