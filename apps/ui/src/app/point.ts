export type Point = { readonly x: number; readonly y: number }

/** Commands carry whole pixels. */
const wholePoint = ({ x, y }: Point): Point => ({ x: Math.round(x), y: Math.round(y) })

/** Where the pointer was, in whole pixels. A click by key has no place of its own: its element stands in. */
export const pointOf = (event: MouseEvent): Point => {
  const { type, detail, clientX, clientY, currentTarget } = event
  if (type !== "click" || detail > 0 || !(currentTarget instanceof Element))
    return wholePoint({ x: clientX, y: clientY })
  const { left, bottom } = currentTarget.getBoundingClientRect()
  return wholePoint({ x: left, y: bottom })
}
