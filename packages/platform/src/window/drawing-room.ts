import { createHash } from "node:crypto"
import type { WebAnswer } from "@ferrune/engine"
import { answerWith } from "../answer.ts"
import { openHidden } from "../chromium/hidden-target.ts"
import { type DevTools, DevToolsError, type DevToolsSession } from "../devtools.ts"
import { callOf } from "../script-call.ts"
import { unlessGone } from "../unless-gone.ts"
import { DRAWING_SCRIPT } from "./document-scripts.ts"
import { isPlainBitmap } from "./plain-bitmap.ts"

/** An ordinary icon takes some milliseconds. */
const DRAWN_WITHIN_MS = 1_500
const OPENS_WITHIN_MS = 30_000
/** The room keeps a process of its own alive. */
const IDLE_MS = 5_000
const MOST_KEPT = 300
/** Even a plain icon can take too long on a machine that is busy enough. */
const TRIED_AGAIN_AFTER_MS = 60_000

interface Room {
  readonly targetId: string
  readonly session: DevToolsSession
}

export interface Drawn {
  /** As it says of itself. */
  readonly width: number
  readonly height: number
  /** As it is in light windows and, where it differs, as it is in dark ones. */
  readonly bitmaps: ReadonlyArray<string>
}

/** Nothing in it is anybody else's but the bitmaps. */
const pictureOf = ({ width, height, bitmaps }: Drawn): string => {
  const images = bitmaps.map((bitmap) => `<image width="100%" height="100%" href="${bitmap}"/>`).join("")
  const [first, last] = ["image:first-of-type", "image:last-of-type"]
  const choice = `@media (prefers-color-scheme:dark){${first}{display:none}}@media (prefers-color-scheme:light){${last}{display:none}}`
  const style = bitmaps.length > 1 ? `<style>${choice}</style>` : ""
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">${style}${images}</svg>`
}

/**
 * Where pictures are drawn that others made, one after the other. They can take any time and memory, and whoever draws them
 * does nothing else meanwhile: so this is no document of ours, and its process ends with the first picture that takes too long.
 */
export class DrawingRoom {
  readonly #devtools: DevTools
  /** By the hashes of their own addresses. There is none of what can't be drawn. */
  readonly #drawn = new Map<string, Drawn | undefined>()
  #room: Promise<Room> | undefined
  #last: Promise<unknown> = Promise.resolve()
  #timer: NodeJS.Timeout | undefined

  constructor(devtools: DevTools) {
    this.#devtools = devtools
  }

  /** The picture as one that costs next to nothing to show. What can't be drawn isn't there. */
  async plain(answer: WebAnswer, isWanted: () => Promise<boolean>): Promise<WebAnswer> {
    const bytes = await answer.bytes()
    if (!answer.ok || isPlainBitmap(bytes)) return answer
    const type = answer.headers.get("content-type")?.includes("svg") ? "image/svg+xml" : "image/png"
    const drawn = await this.draw(`data:${type};base64,${Buffer.from(bytes).toString("base64")}`, isWanted)
    const headers = { "content-type": "image/svg+xml", "cache-control": answer.headers.get("cache-control") ?? "" }
    return drawn ? answerWith(pictureOf(drawn), { headers }) : answerWith(null, { status: 404 })
  }

  /** The picture of a `data:` address. Whoever waits is asked once more when it is the picture's turn. */
  async draw(address: string, isWanted = async () => true): Promise<Drawn | undefined> {
    const key = createHash("sha1").update(address).digest("base64")
    if (!this.#drawn.has(key)) {
      const turn = this.#last.then(async () => {
        if (!this.#drawn.has(key) && (await isWanted())) this.#keep(key, await this.#try(address))
      })
      this.#last = turn.catch(() => {})
      await turn
    }
    return this.#drawn.get(key)
  }

  #keep(key: string, drawn: Drawn | undefined): void {
    this.#drawn.set(key, drawn)
    if (drawn === undefined) setTimeout(() => this.#drawn.delete(key), TRIED_AGAIN_AFTER_MS).unref()
    const [oldest] = this.#drawn.keys()
    if (this.#drawn.size > MOST_KEPT && oldest !== undefined) this.#drawn.delete(oldest)
  }

  async #try(address: string): Promise<Drawn | undefined> {
    clearTimeout(this.#timer)
    try {
      this.#room ??= this.#open()
      const { session } = await this.#room
      const { result, exceptionDetails } = await session.send(
        "Runtime.evaluate",
        { expression: callOf(DRAWING_SCRIPT, "draw", address), awaitPromise: true, returnByValue: true },
        { timeout: DRAWN_WITHIN_MS },
      )
      return exceptionDetails ? undefined : result.value
    } catch (cause) {
      this.#close()
      if (!(cause instanceof DevToolsError)) throw cause
      return undefined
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

const rooms = new WeakMap<DevTools, DrawingRoom>()

export const drawingRoomOf = (devtools: DevTools): DrawingRoom => {
  const room = rooms.get(devtools) ?? new DrawingRoom(devtools)
  rooms.set(devtools, room)
  return room
}
