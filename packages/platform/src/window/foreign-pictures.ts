import { createHash } from "node:crypto"
import type { WebAnswer } from "@ferrune/engine"
import { answerWith } from "../answer.ts"
import type { DevTools } from "../devtools.ts"
import { DrawingRoom, type Drawn } from "./drawing-room.ts"
import { isPlainBitmap } from "./plain-bitmap.ts"

/** An ordinary icon takes some milliseconds. One that takes longer goes elsewhere, where no other waits for it. */
const QUICK_MS = 250
const PATIENT_MS = 3_000
const MOST_KEPT = 300
/** Even an ordinary icon can take too long on a machine that is busy enough. */
const TRIED_AGAIN_AFTER_MS = 60_000

/** Nothing in it is anybody else's but the bitmaps. */
const documentOf = ({ width, height, bitmaps }: Drawn): string => {
  const images = bitmaps.map((bitmap) => `<image width="100%" height="100%" href="${bitmap}"/>`).join("")
  const [first, last] = ["image:first-of-type", "image:last-of-type"]
  const choice = `@media (prefers-color-scheme:dark){${first}{display:none}}@media (prefers-color-scheme:light){${last}{display:none}}`
  const style = bitmaps.length > 1 ? `<style>${choice}</style>` : ""
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">${style}${images}</svg>`
}

/** Pictures that others made, as documents of ours can show them. */
export class ForeignPictures {
  readonly #quick: DrawingRoom
  readonly #patient: DrawingRoom
  /** By the hashes of their own addresses. There is none of what can't be drawn. */
  readonly #drawn = new Map<string, Drawn | undefined>()

  constructor(devtools: DevTools) {
    this.#quick = new DrawingRoom(devtools, QUICK_MS)
    this.#patient = new DrawingRoom(devtools, PATIENT_MS)
  }

  /** The picture as one that costs next to nothing to show. What can't be drawn isn't there. */
  async plain(answer: WebAnswer, isWanted: () => Promise<boolean>): Promise<WebAnswer> {
    const bytes = await answer.bytes()
    if (!answer.ok || isPlainBitmap(bytes)) return answer
    const type = answer.headers.get("content-type")?.includes("svg") ? "image/svg+xml" : "image/png"
    const drawn = await this.draw(`data:${type};base64,${Buffer.from(bytes).toString("base64")}`, isWanted)
    const headers = { "content-type": "image/svg+xml", "cache-control": answer.headers.get("cache-control") ?? "" }
    return drawn ? answerWith(documentOf(drawn), { headers }) : answerWith(null, { status: 404 })
  }

  /** The picture of a `data:` address. */
  async draw(address: string, isWanted = async () => true): Promise<Drawn | undefined> {
    const key = createHash("sha1").update(address).digest("base64")
    const isMissing = async () => !this.#drawn.has(key) && (await isWanted())
    for (const room of [this.#quick, this.#patient]) {
      if (this.#drawn.has(key)) break
      const drawn = await room.draw(address, isMissing)
      if (drawn === "Unwanted") break
      if (drawn !== "TooLong" || room === this.#patient) this.#keep(key, typeof drawn === "string" ? undefined : drawn)
    }
    return this.#drawn.get(key)
  }

  #keep(key: string, drawn: Drawn | undefined): void {
    this.#drawn.set(key, drawn)
    if (drawn === undefined) setTimeout(() => this.#drawn.delete(key), TRIED_AGAIN_AFTER_MS).unref()
    const [oldest] = this.#drawn.keys()
    if (this.#drawn.size > MOST_KEPT && oldest !== undefined) this.#drawn.delete(oldest)
  }
}

const all = new WeakMap<DevTools, ForeignPictures>()

export const foreignPictures = (devtools: DevTools): ForeignPictures => {
  const known = all.get(devtools) ?? new ForeignPictures(devtools)
  all.set(devtools, known)
  return known
}
