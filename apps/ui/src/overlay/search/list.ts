/** The row that an arrow key leads to, round the ends; null for other keys. */
export const stepThroughList = (key: string, current: number, count: number): number | null => {
  const step = key === "ArrowDown" ? 1 : key === "ArrowUp" ? -1 : 0
  return step === 0 || count === 0 ? null : (current + step + count) % count
}

export type Point = { readonly x: number; readonly y: number }

/** A list that moves under a resting pointer must not take the highlight from the keyboard. */
export const samePoint = (one: Point, other: Point | null): boolean => one.x === other?.x && one.y === other.y

/** For presses that leave the caret in the field. */
export const keepFocus = (event: MouseEvent): void => event.preventDefault()
