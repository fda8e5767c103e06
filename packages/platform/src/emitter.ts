/**
 * Keeps a set of listeners for each event name and calls them synchronously, in the order they
 * were added. Adding the same function twice under one name keeps it once, and one removal ends
 * it.
 */
type Listener<Payload> = (payload: Payload) => void

/** Listeners by event name. A listener that throws is logged and never keeps the next one from hearing. */
export class Emitter<Events extends object> {
  readonly #listeners = new Map<keyof Events, Set<Listener<never>>>()

  on<Name extends keyof Events>(name: Name, listener: Listener<Events[Name]>): () => void {
    const listeners = this.#listeners.get(name) ?? new Set<Listener<never>>()
    this.#listeners.set(name, listeners)
    listeners.add(listener)
    return () => {
      listeners.delete(listener)
    }
  }

  emit<Name extends keyof Events>(name: Name, payload: Events[Name]): void {
    // The copy lets listeners add or remove others meanwhile: such changes count from the next
    // emit.
    for (const listener of [...(this.#listeners.get(name) ?? [])]) {
      try {
        listener(payload as never)
      } catch (cause) {
        console.error(`A listener of ${String(name)} failed`, cause)
      }
    }
  }

  hasListeners(name: keyof Events): boolean {
    return (this.#listeners.get(name)?.size ?? 0) > 0
  }

  clear(): void {
    this.#listeners.clear()
  }
}
