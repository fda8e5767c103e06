/*
 * Matches frames that were made blank to the browser's targets, by the name that follows the `#`
 * in their address. Target events and calls to `find` may come in either order, so whichever is
 * first waits in a map for the other. Popups, crashes and ends are passed on by target id.
 */
import type { Protocol } from "devtools-protocol"
import type { DevToolsSession } from "../devtools.ts"
import { Emitter } from "../emitter.ts"

export interface PopupTarget {
  readonly targetId: string
  readonly openerId: string
  readonly openerFrameId: string
  readonly canAccessOpener: boolean
}

interface PageTargetEvents {
  /** A page opened a window. Its target is there before anything is shown or requested. */
  readonly popup: PopupTarget
  readonly crashed: string
  readonly destroyed: string
}

const BLANK = "about:blank#"

/** The pages' targets, by the names under which their frames were made. */
export class PageTargets extends Emitter<PageTargetEvents> {
  readonly #named = new Map<string, string>()
  /**
   * Matched targets stay here until they are destroyed, else a later change of info would store a
   * name again that `find` has already taken.
   */
  readonly #known = new Set<string>()
  readonly #waiting = new Map<string, (targetId: string) => void>()
  readonly #ready: Promise<unknown>

  constructor(browser: DevToolsSession) {
    super()
    browser.on("Target.targetCreated", ({ targetInfo }) => this.#create(targetInfo))
    browser.on("Target.targetInfoChanged", ({ targetInfo }) => this.#change(targetInfo))
    browser.on("Target.targetDestroyed", ({ targetId }) => {
      this.#known.delete(targetId)
      this.emit("destroyed", targetId)
    })
    browser.on("Target.targetCrashed", ({ targetId }) => this.emit("crashed", targetId))
    // Comes after the listeners, as Chromium reports the targets that already exist once discovery
    // is on.
    this.#ready = browser.send("Target.setDiscoverTargets", {
      discover: true,
      filter: [{ type: "webview" }, { type: "other" }],
    })
  }

  /** The target of the frame that was made blank under this name. */
  async find(name: string): Promise<string> {
    await this.#ready
    const known = this.#named.get(name)
    this.#named.delete(name)
    // Stays pending until such a target turns up. A second call meanwhile would replace the first
    // one's resolver.
    return known ?? new Promise((resolve) => this.#waiting.set(name, resolve))
  }

  #create(info: Protocol.Target.TargetInfo): void {
    const { targetId, openerId, openerFrameId, canAccessOpener } = info
    if (openerId) this.emit("popup", { targetId, openerId, openerFrameId: openerFrameId ?? openerId, canAccessOpener })
    this.#change(info)
  }

  #change({ type, url, targetId }: Protocol.Target.TargetInfo): void {
    if (type !== "webview" || !url.startsWith(BLANK) || this.#known.has(targetId)) return
    this.#known.add(targetId)
    // From `about:blank#a1` this leaves `a1`.
    const name = url.slice(BLANK.length)
    const wake = this.#waiting.get(name)
    this.#waiting.delete(name)
    if (wake) wake(targetId)
    else this.#named.set(name, targetId)
  }
}
