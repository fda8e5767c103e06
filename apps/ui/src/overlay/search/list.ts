import { revealElement } from "@ferrune/interface/runtime"

/** Scrolls to a list's first row, which bears this name now. Looking whether that is needed would lay out the window. */
export const backToTop = (name: string, highlightedBefore: number) =>
  highlightedBefore === 0 ? [] : [revealElement(name, "end")]

/** The row that an arrow key leads to, round the ends; null for other keys. */
export const stepThroughList = (key: string, current: number, count: number): number | null => {
  const step = key === "ArrowDown" ? 1 : key === "ArrowUp" ? -1 : 0
  return step === 0 || count === 0 ? null : (current + step + count) % count
}

/**
 * Tells of a pointer that moves over a row. One that rests tells nothing when the list moves beneath it, so the keyboard
 * keeps its row.
 */
export const onPointing = (point: () => unknown) => ({
  onPointerMove: ({ movementX, movementY }: PointerEvent): void => {
    if (movementX !== 0 || movementY !== 0) point()
  },
})

/** For presses that leave the caret in the field. */
export const keepFocus = (event: MouseEvent): void => event.preventDefault()
