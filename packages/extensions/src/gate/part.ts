import { isConnectable } from "../content/connectable-pages.ts"
import type { World } from "../content/world.ts"
import type { Sent } from "../shared/sent.ts"
import type { WholePartition } from "./whole-partition.ts"

const parts = new WeakMap<World, Part>()

/** An extension's part in a document: one to speak with. */
export class Part {
  readonly #partition: Pick<WholePartition, "tabs" | "worlds">
  readonly #world: World

  private constructor(partition: Pick<WholePartition, "tabs" | "worlds">, world: World) {
    this.#partition = partition
    this.#world = world
  }

  /** Always the same one for the same world. */
  static of(partition: Pick<WholePartition, "tabs" | "worlds">, world: World): Part {
    const part = parts.get(world) ?? new Part(partition, world)
    parts.set(world, part)
    return part
  }

  /** The document is one of the extension's own, in a frame of a web page. */
  get isOwnPage(): boolean {
    return this.#world.isOwnPage
  }

  /** It runs scripts of the user, which are kept apart from the extension's own. */
  get isForUser(): boolean {
    return this.#world.user !== undefined
  }

  get isHere(): boolean {
    return this.#world.isHere() && !this.#world.page.isDestroyed
  }

  /** The extension lets the document's own scripts speak to it. */
  get isConnectable(): boolean {
    return isConnectable(this.#world.extension, this.#world.frame.url)
  }

  /** What those are told who hear from it. */
  get sender(): object {
    const { tabs, worlds } = this.#partition
    const { extension, page, frame, isOwnPage } = this.#world
    const shown = isOwnPage ? worlds.addresses.forExtension(extension, frame.url) : frame.url
    return {
      id: extension.nativeId,
      url: shown,
      origin: isOwnPage ? extension.origin : URL.parse(shown)?.origin,
      frameId: worlds.frameIdOf(page, frame),
      documentId: frame.document.id,
      documentLifecycle: "active",
      tab: tabs.describe(tabs.ofPage(page), extension),
    }
  }

  /** Nothing when no script listens there. */
  send(message: Sent): Promise<{ readonly value?: unknown } | undefined> {
    return this.#partition.worlds.send(this.#world, message)
  }

  /** Whether the user really led to what it sends, Chromium is asked once that matters. */
  noteClaim(): void {
    this.#world.claimedAt = performance.now()
  }

  listen(events: ReadonlyArray<string>): void {
    for (const event of events) this.#world.listened.add(event)
  }

  hears(event: string): boolean {
    return this.#world.listened.has(event)
  }

  async readClipboard(): Promise<unknown> {
    return this.#host.call("clipboard.readText")
  }

  async writeClipboard(text: string): Promise<void> {
    await this.#host.call("clipboard.writeText", { text })
  }

  get #host() {
    const host = this.#world.page.frame?.host
    if (host === undefined) throw new Error("Document is not focused.")
    return host
  }
}
