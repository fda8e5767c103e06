import { randomUUID } from "node:crypto"
import type { HostArgs } from "../../host/host-functions.ts"
import { unlessGone } from "../../unless-gone.ts"
import { ControlledFrame, type FrameSurroundings } from "../frames/controlled-frame.ts"
import { FrameTree } from "../frames/frame-tree.ts"
import { letRun, type PopupTarget, reachWindow } from "../frames/page-targets.ts"
import type { Doing } from "../running/last-act.ts"

/**
 * The target of a window that a page opened, until a page of ours shows it. It requests nothing before it is taken, and
 * has our scripts before its opener or its own document can use it.
 */
export class HeldWindow {
  readonly info: PopupTarget
  isAnnounced = false
  /** For a document. */
  hasAsked = false
  /** Whose it is that the window was opened. */
  doing: Doing | undefined
  readonly #around: Promise<FrameSurroundings>
  readonly #taken = Promise.withResolvers<void>()
  /** Of a window that its opener can reach, once the opener runs again. */
  readonly #early: Promise<FrameTree | undefined> | undefined

  constructor(info: PopupTarget, around: Promise<FrameSurroundings>, freeOpener: () => void) {
    this.info = info
    this.#around = around
    if (!info.canAccessOpener) return
    this.#early = unlessGone(this.#prepareForOpener())
    void this.#early.then((tree) => tree ?? freeOpener())
  }

  /** Gives the window an element, under the id that the host document announced. Nothing when it closed meanwhile. */
  async take(
    opener: ControlledFrame,
    id: number,
    place: HostArgs<"pages.attach">["place"],
  ): Promise<ControlledFrame | undefined> {
    const name = randomUUID()
    try {
      const tree = (await this.#early) ?? (await this.#prepare())
      await Promise.all([
        opener.host.call("pages.attach", { id, frame: name, place }),
        this.#early ?? unlessGone(tree.prepared),
      ])
      if (!this.#early) void unlessGone(letRun(this.info.session))
      this.#taken.resolve()
      return new ControlledFrame(name, opener.host, tree)
    } catch {
      opener.host.tell("pages.discard", { id })
      opener.host.tell("pages.remove", { frame: name })
      return undefined
    }
  }

  /** Not while it is being prepared for its opener. */
  async discard(opener: ControlledFrame, id: number): Promise<void> {
    await this.#early
    opener.host.tell("pages.discard", { id })
  }

  async #prepareForOpener(): Promise<FrameTree> {
    await reachWindow(this.info.session)
    const tree = await this.#prepare(this.#taken.promise)
    await letRun(this.info.session)
    return tree
  }

  async #prepare(shown?: Promise<void>): Promise<FrameTree> {
    const { devtools, scripts, prepareTarget, partitionOf } = await this.#around
    const partition = partitionOf(this.info.openerId) ?? ""
    return new FrameTree(devtools, this.info.session, this.info.targetId, scripts, {
      shown,
      prepareTarget: (target, isTop) => prepareTarget(target, partition, isTop, false),
    })
  }
}
