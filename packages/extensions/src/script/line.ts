const TURN_MS = 10
const MOST_EACH_TURN = 50
const MOST_WAITING = 10_000

/** Passes things on together, at first at once. Whoever has very many waits, and everybody else doesn't. */
export const makeLine = <Item>(pass: (items: ReadonlyArray<Item>) => void): ((item: Item) => boolean) => {
  const items: Array<Item> = []
  let isRunning = false
  const turn = () => {
    isRunning = items.length > 0
    if (!isRunning) return
    pass(items.splice(0, MOST_EACH_TURN))
    setTimeout(turn, TURN_MS)
  }
  return (item) => {
    if (items.length >= MOST_WAITING) return false
    items.push(item)
    if (!isRunning) queueMicrotask(turn)
    isRunning = true
    return true
  }
}
