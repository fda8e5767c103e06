/*
 * Keeps the request listeners of each partition and hands them to the window host of each page
 * that has a frame. Hosts report seen requests by frame name, and these become one event that
 * names pages instead.
 */
import { Emitter } from "../../emitter.ts"
import type { RequestListener, SeenRequest } from "../../shared/seen-request.ts"
import type { Windows } from "../../window/windows.ts"
import type { ControlledFrame } from "../frames/controlled-frame.ts"
import type { NativePage } from "../page.ts"

export interface RequestNews extends Omit<SeenRequest, "frame"> {
  readonly page: NativePage
}

/** Tells its listeners what pages request. The windows that hold the pages sort out who hears of what. */
export class RequestWatch extends Emitter<{ readonly seen: ReadonlyArray<RequestNews> }> {
  readonly #pages: () => ReadonlyArray<NativePage>
  readonly #listeners = new Map<string, ReadonlyArray<RequestListener>>()

  constructor(windows: Windows, pages: () => ReadonlyArray<NativePage>) {
    super()
    this.#pages = pages
    windows.on("opened", (host) => {
      host.on("requests.seen", (seen) => this.#tell(seen))
    })
  }

  /** Replaces all listeners of a partition. */
  set(partition: string, listeners: ReadonlyArray<RequestListener>): void {
    this.#listeners.set(partition, listeners)
    // An empty list is sent as well, unlike in `watch`: a host that already has listeners must
    // hear that they are gone.
    for (const page of this.#pages()) if (page.frame && page.partition === partition) this.#send(page, page.frame)
  }

  watch(page: NativePage, frame: ControlledFrame): void {
    if (this.#listeners.get(page.partition)?.length) this.#send(page, frame)
  }

  #send({ tabId, partition, url }: NativePage, { host, name }: ControlledFrame): void {
    const listeners = this.#listeners.get(partition) ?? []
    if (!host.isClosed) host.tell("requests.watch", { frame: name, page: tabId, partition, url, listeners })
  }

  #tell(seen: ReadonlyArray<SeenRequest>): void {
    // Built anew for each batch, since a page's frame can change. Pages without a frame share the
    // key `undefined`.
    const pages = new Map(this.#pages().map((page) => [page.frame?.name, page]))
    const news = seen.flatMap(({ frame, ...request }) => {
      const page = pages.get(frame)
      // A request whose frame belongs to no page by now is dropped, and a batch with nothing left
      // emits no event.
      return page ? [{ ...request, page }] : []
    })
    if (news.length > 0) this.emit("seen", news)
  }
}
