import { DevToolsError } from "../devtools.ts"
import type { HostDocument } from "../host/host-document.ts"
import type { ControlledFrame } from "./controlled-frame.ts"

type Create = (host: HostDocument, partition: string) => Promise<ControlledFrame>

/** Long enough for the page that took the last one to load first. */
const REFILL_AFTER_MS = 700

/** One blank, prepared frame for each partition in use: opening a page then skips most of the work. */
export class SpareFrames {
  readonly #create: Create
  readonly #spares = new WeakMap<HostDocument, Map<string, Promise<ControlledFrame>>>()

  constructor(create: Create) {
    this.#create = create
  }

  async take(host: HostDocument, partition: string): Promise<ControlledFrame> {
    const spares = this.#spares.get(host) ?? new Map<string, Promise<ControlledFrame>>()
    this.#spares.set(host, spares)
    const spare = spares.get(partition)
    spares.delete(partition)
    const prepared = await spare?.catch(() => undefined)
    const frame = prepared && !prepared.isGone ? prepared : await this.#create(host, partition)
    setTimeout(() => this.#refill(host, partition), REFILL_AFTER_MS).unref()
    return frame
  }

  #refill(host: HostDocument, partition: string): void {
    const spares = this.#spares.get(host)
    if (spares === undefined || host.isClosed || spares.has(partition)) return
    const spare = this.#create(host, partition)
    spare.catch((cause: unknown) => {
      spares.delete(partition)
      if (!(cause instanceof DevToolsError && cause.failure === "Closed"))
        console.error("A page could not be prepared", cause)
    })
    spares.set(partition, spare)
  }
}
