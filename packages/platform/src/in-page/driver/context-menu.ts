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
  on("refocus", () => (focused as HTMLElement | null)?.focus({ preventScroll: true }))
}
