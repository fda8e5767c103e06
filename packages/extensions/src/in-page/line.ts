const TURN_MS = 10
const MOST_EACH_TURN = 50
/** What may go on for ever, and what may come at once after a rest. */
const LASTING_EACH_TURN = 5
const MOST_SAVED_UP = 1_000
const MOST_WAITING = 10_000

/** Passes things on together, at first at once. An extension with very many of them waits, and the others don't. */
export const makeLine = <Item>(pass: (items: ReadonlyArray<Item>) => void): ((item: Item) => boolean) => {
  const items: Array<Item> = []
  let isRunning = false
  let savedUp = MOST_SAVED_UP
  let lastTurn = Date.now()
  const turn = () => {
    const now = Date.now()
    savedUp = Math.min(MOST_SAVED_UP, savedUp + (LASTING_EACH_TURN * (now - lastTurn)) / TURN_MS)
    lastTurn = now
    const next = items.splice(0, Math.min(MOST_EACH_TURN, savedUp))
    savedUp -= next.length
    if (next.length > 0) pass(next)
    // In hidden pages that takes a second.
    isRunning = items.length > 0
    if (isRunning) setTimeout(turn, TURN_MS)
  }
  return (item) => {
    if (items.length >= MOST_WAITING) return false
    items.push(item)
    if (!isRunning) queueMicrotask(turn)
    isRunning = true
    return true
  }
}
