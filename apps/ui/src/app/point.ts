export type Point = { readonly x: number; readonly y: number }

/** Where the pointer was, for a message. A click by key has no place of its own: its element stands in. */
export const pointOf = (event: MouseEvent): Point => {
  const { type, detail, clientX, clientY, currentTarget } = event
  if (type !== "click" || detail > 0 || !(currentTarget instanceof Element)) return { x: clientX, y: clientY }
  const { left, bottom } = currentTarget.getBoundingClientRect()
  return { x: left, y: bottom }
}

/** Commands carry whole pixels. */
export const wholePoint = ({ x, y }: Point): Point => ({ x: Math.round(x), y: Math.round(y) })
