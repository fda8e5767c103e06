import type { DevTools, DevToolsSession } from "../../devtools.ts"
import { Emitter } from "../../emitter.ts"
import type { NativePage } from "../page.ts"
import type { FrameTree } from "./frame-tree.ts"
import { type InnerPage, InnerPageClient } from "./inner-page-client.ts"
import { ProtocolClient, type ProtocolClientEvents } from "./protocol-client.ts"

const showsExtension = ({ frame, pages }: NativePage): boolean =>
  frame !== undefined && pages.extensionPages.isStandIn(frame.tree.main.url)

/** Several tabs may show the same address: the frame's name tells them apart. */
const findDocument = async (page: NativePage, devtools: DevTools): Promise<DevToolsSession | undefined> => {
  const { targetInfos } = await devtools.browser.send("Target.getTargets", { filter: [{ type: "iframe" }] })
  const [origin = ""] = /^chrome-extension:\/\/[^/]+\//.exec(page.url) ?? []
  for (const { targetId } of targetInfos.filter(({ url }) => url.startsWith(origin))) {
    const session = await devtools.attach(targetId)
    const { result } = await session.send("Runtime.evaluate", { expression: "window.name" })
    if (String(result.value).startsWith(`ferrune-page-${page.view.id}-`)) return session
    await session.detach()
  }
  return undefined
}

const innerPageOf = (page: NativePage): InnerPage => ({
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
  attach: (devtools) => findDocument(page, devtools),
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
