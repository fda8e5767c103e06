import { openHidden } from "../chromium/hidden-target.ts"
import { type DevTools, DevToolsError, type DevToolsSession } from "../devtools.ts"
import { callOf } from "../script-call.ts"
import { unlessGone } from "../unless-gone.ts"
import { DRAWING_SCRIPT } from "./document-scripts.ts"

const OPENS_WITHIN_MS = 30_000
/** It keeps a process of its own alive. */
const IDLE_MS = 10_000

interface Room {
  readonly targetId: string
  readonly session: DevToolsSession
}

export interface Drawn {
  /** As the picture says of itself. */
  readonly width: number
  readonly height: number
  /** As it is in light windows and, where it differs, as it is in dark ones. */
  readonly bitmaps: ReadonlyArray<string>
}

/** It came to nothing: the picture is none, nobody wants it any more, or it took too long. */
type Failure = "Broken" | "Unwanted" | "TooLong"

/**
 * A hidden document that draws pictures, one after the other. They can take any time and memory, and whoever draws them does
 * nothing else meanwhile: so it has a process of its own, which ends with each picture that takes too long.
 */
export class DrawingRoom {
  readonly #devtools: DevTools
  readonly #limit: number
  #room: Promise<Room> | undefined
  #last: Promise<unknown> = Promise.resolve()
  #timer: NodeJS.Timeout | undefined

  constructor(devtools: DevTools, limit: number) {
    this.#devtools = devtools
    this.#limit = limit
  }

  /** The picture of a `data:` address. Whoever waits is asked once more when it is the picture's turn. */
  draw(address: string, isWanted: () => Promise<boolean>): Promise<Drawn | Failure> {
    const turn = this.#last.then(async () => ((await isWanted()) ? this.#draw(address) : "Unwanted"))
    this.#last = turn.catch(() => {})
    return turn
  }

  async #draw(address: string): Promise<Drawn | Failure> {
    clearTimeout(this.#timer)
    try {
      this.#room ??= this.#open()
      const { session } = await this.#room
      const { result, exceptionDetails } = await session.send(
        "Runtime.evaluate",
        { expression: callOf(DRAWING_SCRIPT, "draw", address), awaitPromise: true, returnByValue: true },
        { timeout: this.#limit },
      )
      return exceptionDetails ? "Broken" : result.value
    } catch (cause) {
      this.#close()
      if (!(cause instanceof DevToolsError)) throw cause
      return "TooLong"
    } finally {
      this.#timer = setTimeout(() => this.#close(), IDLE_MS).unref()
    }
  }

  async #open(): Promise<Room> {
    const targetId = await openHidden(this.#devtools, "about:blank")
    const session = await this.#devtools.attach(targetId)
    // Its process starts with the first answer, which is nothing that a picture has to answer for.
    await session.send("Runtime.evaluate", { expression: "1" }, { timeout: OPENS_WITHIN_MS })
    return { targetId, session }
  }

  #close(): void {
    const room = this.#room
    this.#room = undefined
    void room?.then(
      ({ targetId }) => unlessGone(this.#devtools.browser.send("Target.closeTarget", { targetId })),
      () => {},
    )
  }
}
