import type { Protocol } from "devtools-protocol"
import type { DevTools, DevToolsSession } from "../../devtools.ts"
import { Emitter } from "../../emitter.ts"
import { unlessGone } from "../../unless-gone.ts"
import { DENIED_URL } from "./controlled-frame.ts"

export interface PopupTarget {
  readonly targetId: string
  readonly openerId: string
  readonly openerFrameId: string
  readonly canAccessOpener: boolean
  /** The only one that it answers before its first document. */
  readonly session: DevToolsSession
}

interface PageTargetEvents {
  /** A page opened a window. Its target is there before anything is shown or requested. */
  readonly popup: PopupTarget
  readonly crashed: string
  readonly destroyed: string
}

/** What a page's target is until it has its element. */
const UNBORN = { type: "other" }
/** They belong to no single page. */
export const SHARED_WORKERS = [{ type: "service_worker" }, { type: "shared_worker" }]

/**
 * Until this is sent, a new window requests nothing, not even of a service worker. If its opener can reach it, the opener's
 * whole process stands still: that is so for every window, as long as any client has the browser attach by itself.
 */
export const letRun = (window: DevToolsSession): Promise<unknown> =>
  window.send("Runtime.runIfWaitingForDebugger", undefined, { timeout: 0 })

/** The protocol reaches a window in its opener's process only after a navigation has ended. */
export const reachWindow = (window: DevToolsSession): Promise<unknown> =>
  Promise.all([
    unlessGone(window.send("Page.navigate", { url: DENIED_URL }, { timeout: 0 })),
    unlessGone(window.send("Page.stopLoading")),
  ])

const freeOpener = async (devtools: DevTools, targetId: string): Promise<void> => {
  const window = await devtools.attach(targetId)
  await reachWindow(window)
  await letRun(window)
  await window.detach()
}

/** The pages' targets, by the addresses of the blank documents that their frames were made with. */
export class PageTargets extends Emitter<PageTargetEvents> {
  /** Hears of a worker that belongs to no single page before it runs. It stays watched until the answer settles. */
  prepareWorker: ((worker: DevToolsSession, info: Protocol.Target.TargetInfo) => Promise<unknown>) | undefined
  /** Hears of it even earlier. What it answers settles before the worker runs, and tells whether it keeps the session. */
  watchWorker:
    | ((worker: DevToolsSession, info: Protocol.Target.TargetInfo) => Promise<boolean | undefined> | undefined)
    | undefined
  readonly #waiting = new Map<string, (targetId: string) => void>()
  readonly #devtools: DevTools
  readonly #browser: DevToolsSession
  #isWatching = false

  constructor(devtools: DevTools, browser: DevToolsSession) {
    super()
    this.#devtools = devtools
    this.#browser = browser
    browser.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
      const session = devtools.session(sessionId)
      if (targetInfo.type === UNBORN.type) this.#hold(session, targetInfo)
      else void this.#start(session, targetInfo)
    })
    browser.on("Target.targetCreated", ({ targetInfo }) => {
      // The windows of Chromium's own documents are none of ours.
      if (targetInfo.type === "page" && targetInfo.canAccessOpener)
        void unlessGone(freeOpener(devtools, targetInfo.targetId))
      this.#change(targetInfo)
    })
    browser.on("Target.targetInfoChanged", ({ targetInfo }) => this.#change(targetInfo))
    browser.on("Target.targetDestroyed", ({ targetId }) => {
      this.emit("destroyed", targetId)
    })
    browser.on("Target.targetCrashed", ({ targetId }) => this.emit("crashed", targetId))
    const filter = [{ type: "webview" }, { type: "page" }, UNBORN]
    void unlessGone(browser.send("Target.setDiscoverTargets", { discover: true, filter }, { timeout: 0 }))
  }

  /** From now on the windows and workers that pages open are told of. The start has no time to spare for it. */
  watchWindows(): void {
    const held = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter: [UNBORN, ...SHARED_WORKERS] }
    if (!this.#isWatching) void unlessGone(this.#browser.send("Target.setAutoAttach", held, { timeout: 0 }))
    this.#isWatching = true
  }

  /** The target of a frame that is about to be made with this blank document. Fails when Chromium can't be asked for it. */
  find(blank: string, made: Promise<void>): Promise<string> {
    const found = new Promise<string>((resolve) => this.#waiting.set(blank, resolve))
    return Promise.race([found, made.then(() => this.#lookAround()).then(() => found)])
  }

  /** Chromium doesn't always tell that a target has become a page's. */
  async #lookAround(): Promise<void> {
    const { targetInfos } = await this.#browser.send("Target.getTargets", { filter: [{ type: "webview" }] })
    for (const info of targetInfos) this.#change(info)
  }

  /** Lets a new target go its way without us. */
  release(session: DevToolsSession): void {
    void unlessGone(letRun(session))
    void session.detach()
  }

  #hold(session: DevToolsSession, info: Protocol.Target.TargetInfo): void {
    const { targetId, openerId, openerFrameId, canAccessOpener } = info
    if (!openerId) this.release(session)
    else this.emit("popup", { targetId, openerId, openerFrameId: openerFrameId ?? openerId, canAccessOpener, session })
  }

  async #start(worker: DevToolsSession, info: Protocol.Target.TargetInfo): Promise<void> {
    const watched = this.watchWorker?.(worker, info)
    const other = (watched && (await unlessGone(this.#devtools.attach(info.targetId)))) ?? worker
    const [isKept] = await Promise.all([watched, this.prepareWorker?.(other, info), unlessGone(letRun(worker))])
    // A service worker that is watched never goes to sleep.
    await other.detach()
    if (other !== worker && !isKept) await worker.detach()
  }

  #change({ type, url, targetId }: Protocol.Target.TargetInfo): void {
    if (type !== "webview") return
    this.#waiting.get(url)?.(targetId)
    this.#waiting.delete(url)
  }
}
