/*
 * Turns each position of a file drag into DevTools drag events for the frame under it. Moves queue
 * up, as each compares its frame with the one before. Sending isn't awaited, only finding the
 * frame is.
 */
import type { Protocol } from "devtools-protocol"
import type { FileDrag } from "../../shared/host-events.ts"
import { unlessGone } from "../../unless-gone.ts"
import { fileOfferedIn } from "../../window/file-drag.ts"
import type { NativePage } from "../page.ts"
import { type FramePlace, frameAt } from "./frame-offset.ts"

const COPY = 1

/** Files of the interface that are dragged over pages, which get them as if they came from another program. */
export class FileDrags {
  /** Where the last one was. */
  #last: FramePlace | undefined
  #turn: Promise<unknown> = Promise.resolve()

  follow(page: NativePage | undefined, drag: FileDrag): void {
    this.#turn = this.#turn.then(() => unlessGone(this.#move(page, drag)))
  }

  async #move(page: NativePage | undefined, { x, y, isDropped }: FileDrag): Promise<void> {
    const shown = page?.frame
    const path = shown && fileOfferedIn(shown.host)
    const files = path === undefined ? [] : [path]
    const tell = ({ frame, point }: FramePlace, type: Protocol.Input.DispatchDragEventRequest["type"]) => {
      const data = { items: [], files, dragOperationsMask: COPY }
      void unlessGone(frame.session.send("Input.dispatchDragEvent", { type, ...point, data }))
    }
    const last = this.#last
    // At zoom 2, an x of 300 becomes 150 in the main frame.
    const place = shown && (await frameAt(shown.tree, { x: x / page.zoom, y: y / page.zoom }))
    // A drop forgets the place, so the next drag begins with dragEnter even in the same frame.
    this.#last = isDropped ? undefined : place
    // Without a page there is no place, and the last frame still gets its dragCancel.
    if (last && last.frame !== place?.frame) tell(last, "dragCancel")
    if (place && last?.frame !== place.frame) tell(place, "dragEnter")
    if (place) tell(place, isDropped ? "drop" : "dragOver")
  }
}
