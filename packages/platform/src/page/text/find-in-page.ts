import { setTimeout as wait } from "node:timers/promises"
import type { Marked, Marks } from "../../shared/found-text.ts"
import type { PageFrame } from "../frames/frame-tree.ts"
import type { NativePage } from "../page.ts"
import { MARKS_SCRIPT } from "../scripts/document-scripts.ts"
import { runIsolated } from "../scripts/frame-scripts.ts"
import { DRIVER_WORLD } from "../scripts/page-scripts.ts"
import { askPdf, isPdf } from "./pdf.ts"
import { paintMarks } from "./text-marks.ts"

/** A frame within the page that is busy for longer doesn't hold up the search. */
const INNER_FRAME_MS = 2_000
const PDF_MS = 30_000
const NOTHING: Marked = { count: 0, ahead: 0 }

/** Nothing comes of a frame whose document went away meanwhile. */
const ask = <Name extends keyof Marks>(frame: PageFrame, name: Name, argument: Parameters<Marks[Name]>[0]) => {
  const call = `${name}(${JSON.stringify(argument)})`
  const answer = (
    isPdf(frame)
      ? askPdf(frame, call)
      : runIsolated(frame, DRIVER_WORLD, `(ferrune.marks ?? ${MARKS_SCRIPT}, ferrune.marks).${call}`)
  ).catch(() => undefined)
  const limit =
    frame.parentId === undefined ? [] : [wait(isPdf(frame) ? PDF_MS : INNER_FRAME_MS, undefined, { ref: false })]
  return Promise.race([answer, ...limit]) as Promise<ReturnType<Marks[Name]> | undefined>
}

/**
 * Searches the main frame, then the frames in it. Chromium's own search is of no use: it tells no counts, and in a page with
 * frames it never returns while the keyboard is in the find bar, which stops every window.
 */
export class FindInPage {
  readonly #page: NativePage
  #search: { readonly text: string; readonly index: number } | undefined
  #lastRequest = 0
  #wanted = ""
  #queue = Promise.resolve()

  constructor(page: NativePage) {
    this.#page = page
  }

  get #frames(): ReadonlyArray<PageFrame> {
    return this.#page.shown?.all ?? []
  }

  /** The number that the result will carry. */
  find(text: string, forward: boolean, findNext: boolean): number {
    const requestId = ++this.#lastRequest
    this.#wanted = text
    this.#inTurn(async () => {
      if (text !== this.#wanted) return
      const found = await this.#move(text, forward ? 1 : -1, findNext)
      this.#page.tell({ _tag: "FoundInPage", requestId, ...found })
      if (requestId === this.#lastRequest) await paintMarks(this.#frames)
    })
    return requestId
  }

  stop(selection: "Keep" | "Clear"): void {
    this.#wanted = ""
    this.#inTurn(async () => {
      if (this.#search === undefined) return
      this.#search = undefined
      await Promise.all(this.#frames.map((frame) => ask(frame, "clear", selection === "Keep")))
      await paintMarks(this.#frames)
    })
  }

  #inTurn(work: () => Promise<void>): void {
    this.#queue = this.#queue.then(work)
  }

  /** Each step looks again, since pages change while they are searched. */
  async #move(text: string, step: 1 | -1, findNext: boolean): Promise<{ matches: number; active: number }> {
    const frames = this.#frames
    const marked = await Promise.all(frames.map(async (frame) => (await ask(frame, "mark", text)) ?? NOTHING))
    const places = frames.flatMap((frame, nth) =>
      Array.from({ length: marked[nth]!.count }, (_, at) => ({ frame, at })),
    )
    const wanted = findNext && this.#search?.text === text ? this.#search.index + step : (marked[0]?.ahead ?? 0)
    const index = places.length === 0 ? -1 : (wanted + places.length) % places.length
    this.#search = { text, index }
    const place = places[index]
    if (place) await ask(place.frame, "show", place.at)
    return { matches: places.length, active: index + 1 }
  }
}
