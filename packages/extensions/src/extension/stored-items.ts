import { type Chromium, type DevToolsSession, unlessGone } from "@ferrune/platform"

const READ = "Extensions.getStorageItems"

type Items = Readonly<Record<string, unknown>> | undefined

interface Reading {
  readonly now: Promise<Items>
  next?: Promise<Items>
}

interface Reader {
  readonly session: Promise<DevToolsSession | undefined>
  uses: number
}

/**
 * Reads what extensions have stored. Much of it takes ten times as long through their workers, but while those rest
 * Chromium has no other way.
 */
export class StoredItems {
  readonly #chromium: Chromium
  readonly #readers = new Map<string, Reader>()
  readonly #readings = new Map<string, Reading>()

  constructor(chromium: Chromium) {
    this.#chromium = chromium
  }

  /**
   * Nothing when only the worker can tell. The frames of a page mostly want the same at once: who asks while it is read shares the
   * next reading, and so gets nothing older than the question.
   */
  read(id: string, storageArea: string, keys?: ReadonlyArray<string>): Promise<Items> {
    const wanted = JSON.stringify([id, storageArea, keys])
    const running = this.#readings.get(wanted)
    if (running) {
      running.next ??= running.now.then(() => this.read(id, storageArea, keys))
      return running.next
    }
    const now = this.#read(id, storageArea, keys).finally(() => this.#readings.delete(wanted))
    this.#readings.set(wanted, { now })
    return now
  }

  async #read(id: string, storageArea: string, keys?: ReadonlyArray<string>): Promise<Items> {
    const reader = this.#readers.get(id) ?? { session: unlessGone(this.#attach(id)), uses: 0 }
    this.#readers.set(id, reader)
    reader.uses++
    const session = await reader.session
    const wanted = { id, storageArea, ...(keys && { keys }) }
    // Chromium doesn't know it yet while its worker starts.
    const found = session?.send<{ data: Record<string, unknown> }>(READ, wanted).catch(() => undefined)
    const items = (await found)?.data
    if (--reader.uses === 0) this.#release(id, session)
    return items
  }

  async #attach(id: string): Promise<DevToolsSession | undefined> {
    const { devtools } = this.#chromium
    const { targetInfos } = await devtools.browser.send("Target.getTargets", { filter: [{ type: "service_worker" }] })
    const worker = targetInfos.find(({ url }) => url.startsWith(`chrome-extension://${id}/`))
    return worker && devtools.attach(worker.targetId)
  }

  /** A worker never rests while a session is attached to it. */
  #release(id: string, session: DevToolsSession | undefined): void {
    this.#readers.delete(id)
    void session?.detach()
  }
}
