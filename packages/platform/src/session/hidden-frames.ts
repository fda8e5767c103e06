import type { HiddenFrame } from "./hidden-frame.ts"

const MAX_LENT = 6
/** They keep a process of their own alive. */
const IDLE_MS = 3_000
/** Nearly every new site has an icon to fetch, and to open a frame for that alone costs as much as a small page. */
const LAST_IDLE_MS = 60_000

/** The hidden frames of one partition. They stay a moment for the next one who needs them. */
export class HiddenFrames {
  readonly #open: () => Promise<HiddenFrame>
  readonly #idle: Array<HiddenFrame> = []
  readonly #queue: Array<() => void> = []
  #lent = 0
  #shared: Promise<HiddenFrame> | undefined
  #sharedFrame: HiddenFrame | undefined
  #sharing = 0
  #timer: NodeJS.Timeout | undefined

  constructor(open: () => Promise<HiddenFrame>) {
    this.#open = open
  }

  /** One frame for all the commands that don't disturb each other. */
  async share<Result>(work: (frame: HiddenFrame) => Promise<Result>): Promise<Result> {
    this.#sharing++
    try {
      return await work(await this.#takeShared())
    } finally {
      this.#sharing--
      this.#closeLater()
    }
  }

  /** A frame for one task alone. After a failure it isn't used again. */
  async borrow<Result>(work: (frame: HiddenFrame) => Promise<Result>): Promise<Result> {
    if (this.#lent >= MAX_LENT) await new Promise<void>((resolve) => this.#queue.push(resolve))
    this.#lent++
    let frame: HiddenFrame | undefined
    try {
      frame = this.#takeIdle() ?? (await this.#open())
      const result = await work(frame)
      this.#idle.push(frame)
      return result
    } catch (cause) {
      frame?.close()
      throw cause
    } finally {
      this.#lent--
      this.#queue.shift()?.()
      this.#closeLater()
    }
  }

  close(): void {
    clearTimeout(this.#timer)
    for (const frame of this.#idle.splice(0)) frame.close()
    void this.#shared?.then(
      (frame) => frame.close(),
      () => {},
    )
    this.#shared = undefined
  }

  #takeShared(): Promise<HiddenFrame> {
    if (this.#shared && !this.#sharedFrame?.isGone) return this.#shared
    const opening = this.#open()
    this.#shared = opening
    this.#sharedFrame = undefined
    opening.then(
      (frame) => {
        this.#sharedFrame = frame
      },
      () => {
        if (this.#shared === opening) this.#shared = undefined
      },
    )
    return opening
  }

  #takeIdle(): HiddenFrame | undefined {
    for (let frame = this.#idle.pop(); frame; frame = this.#idle.pop()) if (!frame.isGone) return frame
    return undefined
  }

  /** The last of them stays longest. */
  #closeLater(kept: 0 | 1 = 1): void {
    clearTimeout(this.#timer)
    const close = () => {
      if (this.#sharing + this.#lent > 0) return this.#closeLater()
      if (kept === 0) return this.close()
      for (const frame of this.#idle.splice(kept)) frame.close()
      this.#closeLater(0)
    }
    this.#timer = setTimeout(close, kept === 0 ? LAST_IDLE_MS : IDLE_MS).unref()
  }
}
