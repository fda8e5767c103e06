import type { Point } from "@ferrune/engine"

let last: Point = { x: 0, y: 0 }

/** Where the user last pressed something in this window: menus open there. */
export const pointedAt = (): Point => last

/** The point is the frame's own. */
export const pointIn = (frame: Element, { x, y }: Point): void => {
  const { left, top } = frame.getBoundingClientRect()
  last = { x: left + x, y: top + y }
}

/** Follows a document of the interface. Pages are followed by the main process, which tells. */
export const watchPointer = (frame: HTMLIFrameElement): void => {
  const notePress = ({ clientX, clientY }: MouseEvent) => pointIn(frame, { x: clientX, y: clientY })
  const noteKey = ({ target }: Event) => {
    const { left, bottom } = (target as Element).getBoundingClientRect()
    pointIn(frame, { x: left, y: bottom })
  }
  frame.contentWindow?.addEventListener("pointerdown", notePress, { capture: true })
  frame.contentWindow?.addEventListener("contextmenu", notePress, { capture: true })
  frame.contentWindow?.addEventListener("keydown", noteKey, { capture: true })
}
