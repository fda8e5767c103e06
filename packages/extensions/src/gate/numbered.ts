/** Extensions know by numbers what the application knows by names. */
export class Numbered {
  readonly #numbers = new Map<string, number>()

  of(name: string): number {
    const number = this.#numbers.get(name) ?? this.#numbers.size + 1
    this.#numbers.set(name, number)
    return number
  }
}
