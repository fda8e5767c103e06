import type { DevTools } from "../../devtools.ts"
import { Emitter } from "../../emitter.ts"
import type { NativePage } from "../page.ts"
import { attachToCover } from "./cover.ts"
import type { FrameTree } from "./frame-tree.ts"
import { type InnerPage, InnerPageClient } from "./inner-page-client.ts"
import { ProtocolClient, type ProtocolClientEvents } from "./protocol-client.ts"

const ANSWERS_WITHIN_MS = 300

const showsExtension = ({ frame, pages }: NativePage): boolean =>
  frame !== undefined && pages.extensionPages.isStandIn(frame.tree.main.url)

const innerPageOf = (page: NativePage): InnerPage => ({
  // Getters, because the page's frame and URL may change while the client keeps this one object.
  get isOpen() {
    return !page.isDestroyed && showsExtension(page)
  },
  get host() {
    if (page.frame === undefined) throw new Error("The page is closed")
    return page.frame.host
  },
  bounds: async () => {
    if (!page.isShown) throw new Error("An extension's page can only be pictured while its tab is on screen")
    return page.view.bounds
  },
  // Without a frame this gives undefined, which the inner client takes as "not yet": it asks again
  // after 20 ms, up to 100 times while `isOpen` holds.
  attach: async (devtools) => page.frame && attachToCover(devtools, page.frame),
  tellActs: async (isActing) => {
    const { cover, activity } = page
    activity.driveCover()
    await Promise.all(cover?.all.map((frame) => cover.ask(frame, "programActs", isActing, ANSWERS_WITHIN_MS)) ?? [])
  },
})

/** The DevTools protocol of what a page shows: its own document, or the page of an extension that lies above it. */
export class ShownClient extends Emitter<ProtocolClientEvents> {
  readonly #page: NativePage
  readonly #own: ProtocolClient
  readonly #inner: InnerPageClient

  constructor(page: NativePage, devtools: () => DevTools) {
    super()
    this.#page = page
    this.#own = new ProtocolClient(page, devtools)
    this.#inner = new InnerPageClient(innerPageOf(page), devtools)
    for (const client of [this.#own, this.#inner]) {
      client.on("message", (message) => this.emit("message", message))
      client.on("detached", () => this.emit("detached", undefined))
    }
  }

  get #shown(): ProtocolClient | InnerPageClient {
    return showsExtension(this.#page) ? this.#inner : this.#own
  }

  get tree(): FrameTree | undefined {
    return this.#shown.tree
  }

  get isAttached(): boolean {
    return this.#shown.isAttached
  }

  async attach(): Promise<void> {
    await this.#page.opened()
    const shown = this.#shown
    const other = shown === this.#own ? this.#inner : this.#own
    // Comes before the new session, so listeners hear `detached` for the old one first; without a
    // session it does nothing.
    other.detach()
    await shown.attach()
  }

  detach(): void {
    this.#own.detach()
    this.#inner.detach()
  }

  send(method: string, params?: object): Promise<unknown> {
    return this.#shown.send(method, params)
  }
}
