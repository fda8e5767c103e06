import { setTimeout as wait } from "node:timers/promises"
import { DevToolsError } from "../../devtools.ts"
import type { HostDocument } from "../../host/host-document.ts"
import { ControlledFrame, type FrameSurroundings } from "./controlled-frame.ts"

/** Some pages never end to load. */
const LOADS_WITHIN_MS = 10_000
/** What a page does first when it has loaded comes first. */
const REFILL_AFTER_MS = 100
const MAX_TRIES = 20
/** A machine that can't make a spare frame in time is needed for the pages themselves. */
const REST_MS = 10_000

const isUsable = ({ isGone, session }: ControlledFrame) => !isGone && !session.isCrashed

/** One blank, prepared frame for each partition in use: a new page then waits for no process to start. */
export class SpareFrames {
  readonly #around: () => Promise<FrameSurroundings>
  #restsUntil = 0
  readonly #spares = new WeakMap<HostDocument, Map<string, Promise<ControlledFrame>>>()

  constructor(around: () => Promise<FrameSurroundings>) {
    this.#around = around
  }

  /** Another one is made once the page that gets this one has loaded, which settles `loaded`. Without that there is no other. */
  async take(
    host: HostDocument,
    partition: string,
    loaded?: Promise<void>,
    destination?: string,
  ): Promise<ControlledFrame> {
    const spares = this.#spares.get(host) ?? new Map<string, Promise<ControlledFrame>>()
    this.#spares.set(host, spares)
    const spare = spares.get(partition)
    spares.delete(partition)
    const prepared = await spare?.catch(() => undefined)
    if (prepared && !isUsable(prepared)) prepared.tell("remove")
    const frame = prepared && isUsable(prepared) ? prepared : await this.#create(host, partition, destination)
    if (loaded) void this.#refillAfter(loaded, host, partition)
    return frame
  }

  /** On an overloaded machine Chromium may be silent for longer than a command waits. */
  async #create(host: HostDocument, partition: string, destination?: string): Promise<ControlledFrame> {
    for (let tries = 1; ; tries++) {
      try {
        return await ControlledFrame.create(host, partition, await this.#around(), destination)
      } catch (cause) {
        if (tries === MAX_TRIES || !(cause instanceof DevToolsError && cause.failure === "TimedOut")) throw cause
      }
    }
  }

  /** The one that waits for the partition's next page there, and goes on waiting. */
  async waiting(host: HostDocument, partition: string): Promise<ControlledFrame | undefined> {
    const spare = await this.#spares
      .get(host)
      ?.get(partition)
      ?.catch(() => undefined)
    return spare && isUsable(spare) ? spare : undefined
  }

  async #refillAfter(loaded: Promise<void>, host: HostDocument, partition: string): Promise<void> {
    await Promise.race([loaded, wait(LOADS_WITHIN_MS, undefined, { ref: false })])
    await wait(REFILL_AFTER_MS, undefined, { ref: false })
    this.#refill(host, partition)
  }

  #refill(host: HostDocument, partition: string): void {
    const spares = this.#spares.get(host)
    if (spares === undefined || host.isClosed || spares.has(partition)) return
    if (performance.now() < this.#restsUntil) return
    const spare = this.#around().then((around) => ControlledFrame.createWarm(host, partition, around))
    spare.catch((cause: unknown) => {
      spares.delete(partition)
      this.#restsUntil = performance.now() + REST_MS
      if (!(cause instanceof DevToolsError && cause.failure === "Closed"))
        console.error("A page could not be prepared", cause)
    })
    spares.set(partition, spare)
  }
}
