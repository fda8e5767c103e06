import type { Protocol } from "devtools-protocol"
import type { DevTools, DevToolsSession } from "../../devtools.ts"
import { besideWorker } from "../../page/frames/beside-worker.ts"
import type { NativePage } from "../../page/page.ts"
import type { Pages } from "../../page/pages.ts"
import { withValues } from "../../page/scripts/page-scripts.ts"
import { unlessGone } from "../../unless-gone.ts"
import { originOf } from "../askers.ts"
import { WORKER_SCRIPT } from "../document-scripts.ts"
import { CHANNEL, NAMING } from "../script-values.ts"

const ALL = [{ type: "service_worker" }, { type: "shared_worker" }, { type: "worker" }]
/** However long it takes, no worker begins without our script. */
const PATIENTLY = { timeout: 0 }

/** Without an answer its site may notify nowhere. */
const install = (worker: DevToolsSession, isGranted?: boolean): Promise<unknown> => {
  const values = { CHANNEL, NAMING, MAY_NOTIFY: isGranted !== undefined, IS_GRANTED: isGranted === true }
  const script = withValues(values, WORKER_SCRIPT)
  return unlessGone(worker.send("Runtime.evaluate", { expression: `${script}${NAMING}` }, PATIENTLY))
}

type Granted = boolean | undefined

/** Stops a new worker at its first line. It goes on when it is no longer watched. */
const installFirst = async (worker: DevToolsSession, isGranted: () => Granted | Promise<Granted>): Promise<void> => {
  const paused = new Promise((resolve) => worker.on("Debugger.paused", resolve))
  void unlessGone(worker.send("Debugger.enable", undefined, PATIENTLY))
  const before = { instrumentation: "beforeScriptExecution" } as const
  const stop = worker.send("Debugger.setInstrumentationBreakpoint", before, PATIENTLY)
  await unlessGone(stop.then(() => Promise.race([paused, worker.closed])))
  await install(worker, await isGranted())
}

/** Keeps the workers of one Chromium to their own pages, and gives them their way to notify where their site may in some partition. */
export class NotifyingWorkers {
  readonly #devtools: DevTools
  readonly #pages: Pages
  readonly #holds: (page: NativePage, url: string) => boolean
  readonly #origins = new Set<string>()

  constructor(devtools: DevTools, pages: Pages, holds: (page: NativePage, url: string) => boolean) {
    this.#devtools = devtools
    this.#pages = pages
    this.#holds = holds
    pages.prepareWorker = (worker, url) => {
      const origin = originOf(url)
      return installFirst(worker, () => (this.#origins.has(origin) ? this.#isBesideAllowed(worker, origin) : undefined))
    }
  }

  /** From now on, and for those that run already. */
  async serve(origin: string): Promise<void> {
    if (this.#origins.has(origin)) return
    this.#origins.add(origin)
    const { browser } = this.#devtools
    const running = browser.send<Protocol.Target.GetTargetsResponse>("Target.getTargets", { filter: ALL })
    const own = (await unlessGone(running))?.targetInfos.filter(({ url }) => originOf(url) === origin) ?? []
    for (const { targetId } of own) void unlessGone(this.#catchUp(targetId))
  }

  /** A page's own worker, before it runs. */
  prepare(worker: DevToolsSession, url: string, page: NativePage): Promise<unknown> | undefined {
    const origin = originOf(url)
    return this.#origins.has(origin) ? installFirst(worker, () => this.#isAllowed(page, origin)) : undefined
  }

  #isAllowed(page: NativePage, origin: string): boolean {
    return originOf(page.url) === origin && this.#holds(page, origin)
  }

  async #catchUp(targetId: string): Promise<void> {
    const worker = await this.#devtools.attach(targetId)
    await install(worker, false)
    await worker.detach()
  }

  async #isBesideAllowed(worker: DevToolsSession, origin: string): Promise<boolean> {
    const allowed = this.#pages.all.filter((page) => this.#isAllowed(page, origin))
    return (await besideWorker(worker, allowed)).length > 0
  }
}
