import type { ContextMenuRequest } from "@ferrune/engine"
import type { MenuTarget } from "../../shared/page-channels.ts"
import { unlessGone } from "../../unless-gone.ts"
import type { FrameDocument } from "../frames/frame-document.ts"
import { toMainFrame } from "../frames/frame-offset.ts"
import type { PageFrame } from "../frames/frame-tree.ts"
import type { NativePage } from "../page.ts"
import { runIsolated } from "../scripts/frame-scripts.ts"
import { DRIVER_WORLD } from "../scripts/page-scripts.ts"

const PATIENCE_MS = 500

interface Described {
  readonly frame: PageFrame
  /** The one that the user saw there. */
  readonly document: FrameDocument
  readonly target: MenuTarget
  /** It could neither use the menu nor close it. */
  readonly isPrograms: boolean
}

/**
 * A menu has two sources: the document says what lies under the pointer, Chromium whether a menu is due at all, since the
 * page may show its own. Either may come first.
 */
export class ContextMenus {
  readonly #page: NativePage
  #described: Described | undefined
  /** What the last menu was opened on. */
  last: Described | undefined
  readonly #places = new WeakMap<ContextMenuRequest, Described>()
  #isDue = false

  constructor(page: NativePage) {
    this.#page = page
  }

  describe(frame: PageFrame, target: MenuTarget, isPrograms: boolean): void {
    this.#described = { frame, document: frame.document, target, isPrograms }
    if (this.#isDue) void this.#open()
    else setTimeout(() => this.#forget(target), PATIENCE_MS)
  }

  due(): void {
    this.#isDue = true
    if (this.#described) void this.#open()
    else
      setTimeout(() => {
        this.#isDue = false
      }, PATIENCE_MS)
  }

  /** Where that menu was opened, as long as the frame shows the same document. */
  frameOf(request: ContextMenuRequest): PageFrame | undefined {
    const place = this.#places.get(request)
    return place?.document.isHere ? place.frame : undefined
  }

  /** Chromium gives the page its keyboard back, but not the frame from another site that had it. */
  async returnFocus(): Promise<void> {
    const frame = this.last?.frame
    if (frame?.parentId === undefined) return
    await unlessGone(runIsolated(frame, DRIVER_WORLD, 'ferrune.receive("refocus")'))
  }

  /** Replaces the word that the last menu was opened on, if it still stands there. */
  replaceWord(replacement: string): void {
    if (this.last) this.#page.shown?.send(this.last.frame, "replaceWord", replacement)
  }

  #forget(target: MenuTarget): void {
    if (this.#described?.target === target) this.#described = undefined
  }

  async #open(): Promise<void> {
    const described = this.#described
    this.#described = undefined
    this.#isDue = false
    this.last = described
    const tree = this.#page.shown
    if (described === undefined || tree === undefined || described.isPrograms || !this.#page.isInSight) return
    const { frame, target } = described
    const point = await toMainFrame(tree, frame, target).catch(() => target)
    const word = target.editable ? await tree.ask(frame, "word", undefined, PATIENCE_MS) : undefined
    const spelling = await this.#page.pages.spelling.check(this.#page.partition, String(word ?? ""))
    const place = await this.#page.magnifier.toView(point)
    this.#page.frame?.tell("pointed", place)
    const { pages } = this.#page
    const addresses = { linkUrl: pages.toShown(target.linkUrl), sourceUrl: pages.toShown(target.sourceUrl) }
    const request = { ...target, ...place, ...addresses, ...spelling }
    this.#places.set(request, described)
    this.#page.tell({ _tag: "ContextMenu", request })
  }
}
