import { MAX_IN_A_ROW } from "./dialogs.ts"

/**
 * Questions of a page that its user turned away one after the other, without doing anything in the page or leading it
 * elsewhere between them. Each lies over the window, and a page that asks again at once would leave no way out of it: so the
 * next ones wait for its user, in whatever document it shows by then.
 */
export class QuestionRow {
  readonly #changed: () => void
  #count = 0
  #rested = Promise.withResolvers<void>()

  constructor(changed: () => void) {
    this.#changed = changed
  }

  get isOver(): boolean {
    return this.#count >= MAX_IN_A_ROW
  }

  add(): void {
    this.#count++
    if (this.#count === MAX_IN_A_ROW) this.#changed()
  }

  rest(): void {
    const wasOver = this.isOver
    this.#count = 0
    if (!wasOver) return
    this.#rested.resolve()
    this.#rested = Promise.withResolvers()
    this.#changed()
  }

  async whenRested(): Promise<void> {
    if (this.isOver) await this.#rested.promise
  }
}
