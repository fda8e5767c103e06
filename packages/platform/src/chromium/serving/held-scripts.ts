const LONGEST_MS = 1_000

/** Empty scripts that arrive once they are asked for a second time. With one, a host document halts Chromium's attaching. */
export class HeldScripts {
  readonly #waiting = new Map<string, () => void>()

  async read(name: string): Promise<string> {
    const release = this.#waiting.get(name)
    if (release) release()
    else
      await new Promise<void>((resolve) => {
        this.#waiting.set(name, resolve)
        setTimeout(resolve, LONGEST_MS).unref()
      })
    this.#waiting.delete(name)
    return ";"
  }
}
