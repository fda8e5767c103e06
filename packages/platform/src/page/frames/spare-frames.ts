import { setTimeout as wait } from "node:timers/promises"
import { DevToolsError } from "../../devtools.ts"
import type { HostDocument } from "../../host/host-document.ts"
import { onThisMachine } from "../../this-machine.ts"
import { untilAborted } from "../../until-aborted.ts"
import { ControlledFrame, type FrameSurroundings } from "./controlled-frame.ts"

/** Some pages never end to load. */
const LOADS_WITHIN_MS = 10_000
/** What a page does first when it has loaded comes first. */
const REFILL_AFTER_MS = 100
const MAX_TRIES = 20
/** A page gets a frame of its own sooner than that. */
const READY_WITHIN_MS = 5_000
/** A machine that can't make a spare frame in time is needed for the pages themselves. */
const REST_MS = 10_000

const isUsable = ({ isGone, session }: ControlledFrame) => !isGone && !session.isCrashed

interface Spare {
  readonly made: Promise<ControlledFrame>
  /** One page waits for it, and for a while only: it may never be ready. */
  isAwaited: boolean
}

interface FrameWish {
  readonly destination: string | undefined
  /**
   * Aborts when nobody needs the frame any more. One that is being made already is finished all the same: after a few that
   * were given up in the midst of it, Chromium makes no other for half a minute.
   */
  readonly needed: AbortSignal
}

/** One blank, prepared frame for each partition in use: a new page then waits for no process to start. */
export class SpareFrames {
  readonly #around: () => Promise<FrameSurroundings>
  #restsUntil = 0
  readonly #spares = new WeakMap<HostDocument, Map<string, Spare>>()

  constructor(around: () => Promise<FrameSurroundings>) {
    this.#around = around
  }

  /** Another one is made once the page that gets this one has loaded, which settles `loaded`. Without that there is no other. */
  async take(host: HostDocument, partition: string, wish: FrameWish, loaded?: Promise<void>): Promise<ControlledFrame> {
    const frame = (await this.#takeSpare(host, partition, wish.needed)) ?? (await this.#create(host, partition, wish))
    if (loaded) void this.#refillAfter(loaded, host, partition)
    return frame
  }

  async #takeSpare(host: HostDocument, partition: string, needed: AbortSignal): Promise<ControlledFrame | undefined> {
    const spares = this.#spares.get(host)
    const spare = spares?.get(partition)
    if (spare === undefined || needed.aborted) return undefined
    const patience = spare.isAwaited ? 0 : onThisMachine(READY_WITHIN_MS)
    spare.isAwaited = true
    const late = wait(patience, undefined, { ref: false })
    const frame = await Promise.race([untilAborted(spare.made, needed), late]).catch(() => undefined)
    if (frame === undefined || spares?.get(partition) !== spare) return undefined
    spares.delete(partition)
    if (isUsable(frame)) return frame
    frame.tell("remove")
    return undefined
  }

  /** On an overloaded machine Chromium may be silent for longer than a command waits, or lose processes. */
  async #create(host: HostDocument, partition: string, wish: FrameWish): Promise<ControlledFrame> {
    for (let tries = 1; ; tries++) {
      wish.needed.throwIfAborted()
      try {
        return await ControlledFrame.create(host, partition, await this.#around(), wish.destination)
      } catch (cause) {
        if (tries === MAX_TRIES || !(cause instanceof DevToolsError && /TimedOut|Crashed/.test(cause.failure)))
          throw cause
      }
    }
  }

  /** The one that waits for the partition's next page there, and goes on waiting. */
  async waiting(host: HostDocument, partition: string): Promise<ControlledFrame | undefined> {
    const spare = await this.#spares
      .get(host)
      ?.get(partition)
      ?.made.catch(() => undefined)
    return spare && isUsable(spare) ? spare : undefined
  }

  async #refillAfter(loaded: Promise<void>, host: HostDocument, partition: string): Promise<void> {
    await Promise.race([loaded, wait(LOADS_WITHIN_MS, undefined, { ref: false })])
    await wait(REFILL_AFTER_MS, undefined, { ref: false })
    this.#refill(host, partition)
  }

  #refill(host: HostDocument, partition: string): void {
    const spares = this.#spares.get(host) ?? new Map<string, Spare>()
    this.#spares.set(host, spares)
    if (host.isClosed || spares.has(partition)) return
    if (performance.now() < this.#restsUntil) return
    const spare: Spare = {
      made: this.#around().then((around) => ControlledFrame.createWarm(host, partition, around)),
      isAwaited: false,
    }
    spares.set(partition, spare)
    spare.made.catch((cause: unknown) => {
      spares.delete(partition)
      this.#restsUntil = performance.now() + REST_MS
      if (!(cause instanceof DevToolsError && cause.failure === "Closed"))
        console.error("A page could not be prepared", cause)
    })
  }
}
