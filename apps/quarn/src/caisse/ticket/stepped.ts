const MOST = 40

/** One more ("+") or one less, within what makes sense. */
export const stepped = (count: number, argument: string, least = 1): number =>
  Math.min(MOST, Math.max(least, count + (argument === "+" ? 1 : -1)))
