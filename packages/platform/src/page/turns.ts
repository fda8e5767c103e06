const AT_ONCE = 3
/** Work that hangs keeps other work waiting no longer. */
const LONGEST_MS = 15_000

interface Waiting {
  readonly isUrgent: () => boolean
  readonly begin: () => void
}

/** Lets only a few things be made at once: all together they would take so long that each seems to fail. */
export class Turns {
  #running = 0
  #waiting: ReadonlyArray<Waiting> = []

  /** What is urgent doesn't wait, also when it becomes so while it waits and the next turn is given. */
  async take<Result>(isUrgent: () => boolean, work: () => Promise<Result>): Promise<Result> {
    if (this.#running >= AT_ONCE && !isUrgent())
      await new Promise<void>((begin) => {
        this.#waiting = [...this.#waiting, { isUrgent, begin }]
      })
    this.#running++
    let isOver = false
    const end = () => {
      if (isOver) return
      isOver = true
      this.#running--
      this.#beginNext()
    }
    const limit = setTimeout(end, LONGEST_MS).unref()
    try {
      return await work()
    } finally {
      clearTimeout(limit)
      end()
    }
  }

  #beginNext(): void {
    if (this.#running >= AT_ONCE) return
    const next = this.#waiting.find(({ isUrgent }) => isUrgent()) ?? this.#waiting[0]
    this.#waiting = this.#waiting.filter((other) => other !== next)
    next?.begin()
  }
}
