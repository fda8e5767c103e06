export type Point = { readonly x: number; readonly y: number }

/** Where the pointer was, for a message. */
export const pointOf = ({ clientX, clientY }: MouseEvent): Point => ({ x: clientX, y: clientY })

/** Commands carry whole pixels. */
export const wholePoint = ({ x, y }: Point): Point => ({ x: Math.round(x), y: Math.round(y) })
