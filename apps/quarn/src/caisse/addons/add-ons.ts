import { type Markup, trusted } from "../markup/html.ts"

type Hooks = Readonly<Record<string, unknown>>

/** What an add-on's function answered, or nothing if it has none or threw. */
const answerOf = (hooks: Hooks, name: string, args: ReadonlyArray<unknown>): unknown => {
  const hook = hooks[name]
  if (typeof hook !== "function") return undefined
  try {
    return hook.apply(hooks, args)
  } catch {
    // A broken add-on must not stop a sale.
    return undefined
  }
}

/** The add-ons in the order in which they registered, and the ways of asking them. */
export class AddOns {
  readonly #entries: Array<{ readonly name: string; hooks: Hooks }> = []

  register(name: unknown, hooks: unknown): void {
    if (!name || typeof hooks !== "object" || hooks === null) return
    const known = this.#entries.find((entry) => entry.name === String(name))
    if (known === undefined) this.#entries.push({ name: String(name), hooks: hooks as Hooks })
    else known.hooks = hooks as Hooks
  }

  names(): Array<string> {
    return this.#entries.map(({ name }) => name)
  }

  get any(): boolean {
    return this.#entries.length > 0
  }

  get hooks(): ReadonlyArray<Hooks> {
    return this.#entries.map(({ hooks }) => hooks)
  }

  /** Hands a record from one to the next; each may answer another record. */
  chain(name: string, record: object): object {
    return this.#entries.reduce((current, { hooks }) => {
      const answer = answerOf(hooks, name, [current])
      return typeof answer === "object" && answer !== null ? answer : current
    }, record)
  }

  /** Tells all of them. */
  tell(name: string, ...args: ReadonlyArray<unknown>): void {
    for (const { hooks } of this.#entries) answerOf(hooks, name, args)
  }

  /** The first answer that says something: `false`, 0 and "" do. */
  first(name: string, ...args: ReadonlyArray<unknown>): unknown {
    for (const { hooks } of this.#entries) {
      const answer = answerOf(hooks, name, args)
      if (answer !== undefined && answer !== null) return answer
    }
    return undefined
  }

  /** Whether one of them took it over; those behind it aren't asked. */
  takes(name: string, ...args: ReadonlyArray<unknown>): boolean {
    return this.#entries.some(({ hooks }) => answerOf(hooks, name, args) === true)
  }

  /** Like `takes`, asking only the add-ons that the question is for. */
  someone(name: string, isFor: (hooks: Hooks) => boolean, args: ReadonlyArray<unknown>): boolean {
    return this.#entries.some(({ hooks }) => isFor(hooks) && answerOf(hooks, name, args) === true)
  }

  /** Whether one of them objects; those behind it aren't asked. */
  refuses(name: string, ...args: ReadonlyArray<unknown>): boolean {
    return this.#entries.some(({ hooks }) => answerOf(hooks, name, args) === false)
  }

  /** The fields that they add; a later one's replace an earlier one's. */
  fields(name: string, ...args: ReadonlyArray<unknown>): Record<string, unknown> {
    const merged: Record<string, unknown> = {}
    for (const { hooks } of this.#entries) {
      const answer = answerOf(hooks, name, args)
      if (typeof answer !== "object" || answer === null) continue
      for (const [field, value] of Object.entries(answer)) if (value !== undefined) merged[field] = value
    }
    return merged
  }

  /** The markup that they add, one after the other. */
  markup(name: string, ...args: ReadonlyArray<unknown>): Markup {
    const texts = this.#entries.map(({ hooks }) => answerOf(hooks, name, args))
    return trusted(texts.filter((text) => typeof text === "string").join(""))
  }

  /** The rows that they add, one after the other. */
  list(name: string, ...args: ReadonlyArray<unknown>): Array<unknown> {
    return this.#entries.flatMap(({ hooks }) => {
      const answer = answerOf(hooks, name, args)
      return typeof answer === "object" && answer !== null && "length" in answer
        ? Array.from(answer as ArrayLike<unknown>)
        : []
    })
  }
}
