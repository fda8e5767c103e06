import { randomUUID } from "node:crypto"
import { ControlledFrame, type FrameSurroundings } from "./controlled-frame.ts"
import type { RequestAnswer } from "./interception.ts"
import type { PopupTarget } from "./page-targets.ts"

/** The target of a window that a page opened, until a page of ours shows it. */
export class WindowTarget {
  readonly info: PopupTarget
  isAnnounced = false
  readonly #name = randomUUID()
  readonly #opener: ControlledFrame
  readonly #around: Promise<FrameSurroundings>
  readonly #paused = Promise.withResolvers<void>()
  /** Its first request may come before anyone has decided. */
  readonly #decided = Promise.withResolvers<"Allow" | "Deny">()
  readonly #prepared = Promise.withResolvers<void>()

  constructor(info: PopupTarget, opener: ControlledFrame, around: Promise<FrameSurroundings>) {
    this.info = info
    this.#opener = opener
    this.#around = around
  }

  /** Holds the window's first request, unless a service worker answers it. */
  async decide(): Promise<RequestAnswer | undefined> {
    this.#paused.resolve()
    if ((await this.#decided.promise) === "Deny") return { _tag: "Deny" }
    await this.#prepared.promise
    return undefined
  }

  /** Changes nothing for a window that was taken. */
  deny(): void {
    this.#decided.resolve("Deny")
  }

  /** Gives the window an element, under the id that the host document announced. Nothing when it closed meanwhile. */
  async take(id: number, url: string): Promise<ControlledFrame | undefined> {
    this.#decided.resolve("Allow")
    try {
      // Anything but a web address is there as soon as the window is.
      const frame = /^https?:/.test(url) ? undefined : await this.#connect()
      const attached = this.#opener.call("attach", { id, frame: this.#name, untilLoading: frame === undefined })
      // A connection from before the load began is deaf until its document is there.
      await Promise.race([attached, this.#paused.promise])
      const [connected] = await Promise.all([frame ?? this.#connect(), attached])
      return connected
    } catch {
      this.#opener.tell("discard", { id })
      this.#opener.tell("remove", { frame: this.#name })
      return undefined
    } finally {
      this.#prepared.resolve()
    }
  }

  async #connect(): Promise<ControlledFrame> {
    return ControlledFrame.over(this.#name, this.#opener.host, this.info.targetId, await this.#around)
  }
}
