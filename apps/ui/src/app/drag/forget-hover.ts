import { mount } from "@ferrune/interface/runtime"

const MARK = "data-hover-stale"

/** From the start of a drag Chromium goes on hovering whatever lies there, until the pointer moves again after the drop. */
export const ForgetHover = mount("drag/ForgetHover", (element, _: {}) => {
  const forget = () => element.setAttribute(MARK, "")
  const resume = ({ movementX, movementY }: PointerEvent) => {
    if (movementX !== 0 || movementY !== 0) element.removeAttribute(MARK)
  }
  element.addEventListener("dragstart", forget, { capture: true })
  document.addEventListener("pointermove", resume)
  return {
    end: () => {
      element.removeEventListener("dragstart", forget, { capture: true })
      document.removeEventListener("pointermove", resume)
    },
  }
})
