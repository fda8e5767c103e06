import type { Protocol } from "devtools-protocol"
import type { DevTools, DevToolsSession } from "../../devtools.ts"
import { unlessGone } from "../../unless-gone.ts"
import { besideWorker } from "../frames/beside-worker.ts"
import { SHARED_WORKERS } from "../frames/page-targets.ts"
import type { NativePage } from "../page.ts"
import type { RequestRules } from "./request-rules.ts"

const REST_CHECK_MS = 60_000

const originOf = (url: string): string | undefined => (/^https?:/.test(url) ? URL.parse(url)?.origin : undefined)

/** A worker that passes on what its page wants sets the page's headers, and Chromium names no type. */
const typeOf = ({ request, resourceType }: Protocol.Fetch.RequestPausedEvent): string => {
  const [, accepted] = /^(text\/html|text\/css|image)\b/.exec(request.headers.Accept ?? "") ?? []
  if (accepted === "text/html") return "main_frame"
  if (accepted !== undefined) return accepted === "image" ? "image" : "stylesheet"
  const path = URL.parse(request.url)?.pathname ?? ""
  if (resourceType === "Script" || /\.m?js$/i.test(path)) return "script"
  return /\.(?:woff2?|ttf|otf)$/i.test(path) ? "font" : "xmlhttprequest"
}

/**
 * Holds against the rules what service workers and shared workers request, of which no window hears. By the protocol it pauses,
 * which costs time, and such a worker doesn't rest by itself: so there is this only where a partition has rules.
 */
export class WorkerRequests {
  readonly #devtools: DevTools
  readonly #pages: () => ReadonlyArray<NativePage>
  readonly #rules: RequestRules
  readonly #watched = new Set<string>()

  constructor(devtools: DevTools, pages: () => ReadonlyArray<NativePage>, rules: RequestRules) {
    this.#devtools = devtools
    this.#pages = pages
    this.#rules = rules
    rules.on("begun", () => void unlessGone(this.#catchUp()))
  }

  /** Settles when its requests pause. */
  async watch(targetId: string, url: string): Promise<void> {
    const origin = originOf(url)
    if (origin === undefined || this.#watched.has(targetId) || this.#rules.partitions.size === 0) return
    this.#watched.add(targetId)
    const worker = await this.#devtools.attach(targetId)
    void worker.closed.then(() => this.#watched.delete(targetId))
    const partition = await this.#partitionOf(worker)
    if (partition === undefined || !this.#rules.partitions.has(partition)) return worker.detach()
    worker.on("Fetch.requestPaused", (event) => void unlessGone(this.#decide(worker, partition, origin, event)))
    await worker.send("Fetch.enable", { patterns: [{ urlPattern: "http*" }] })
    const isNeeded = () =>
      this.#pages().some(
        (page) => page.partition === partition && page.frames.some((one) => originOf(one.url) === origin),
      )
    const check = setInterval(() => {
      if (!isNeeded()) void unlessGone(this.#devtools.browser.send("Target.closeTarget", { targetId }))
    }, REST_CHECK_MS).unref()
    void worker.closed.then(() => clearInterval(check))
  }

  /** Those that ran before there were rules. */
  async #catchUp(): Promise<void> {
    const running = { filter: SHARED_WORKERS }
    const { targetInfos } = await this.#devtools.browser.send<Protocol.Target.GetTargetsResponse>(
      "Target.getTargets",
      running,
    )
    await Promise.all(targetInfos.map(({ targetId, url }) => unlessGone(this.watch(targetId, url))))
  }

  async #partitionOf(worker: DevToolsSession): Promise<string | undefined> {
    // A page that is still loading may not answer.
    const pages = this.#pages().toSorted((a, b) => Number(b.isLoading) - Number(a.isLoading))
    const one = new Map(pages.map((page) => [page.partition, page]))
    const [first, ...others] = one.values()
    return others.length === 0 ? first?.partition : (await besideWorker(worker, [...one.values()]))[0]?.partition
  }

  async #decide(
    worker: DevToolsSession,
    partition: string,
    origin: string,
    event: Protocol.Fetch.RequestPausedEvent,
  ): Promise<void> {
    const { requestId, request } = event
    const verdict = await this.#rules.judgeForWorker(partition, origin, typeOf(event), request)
    if (verdict === undefined) await worker.send("Fetch.continueRequest", { requestId })
    else if (verdict.redirect === undefined)
      await worker.send("Fetch.failRequest", { requestId, errorReason: "BlockedByClient" })
    else {
      const headers = {
        location: verdict.redirect,
        "access-control-allow-origin": origin,
        "access-control-allow-credentials": "true",
      }
      const responseHeaders = Object.entries(headers).map(([name, value]) => ({ name, value }))
      await worker.send("Fetch.fulfillRequest", { requestId, responseCode: 307, responseHeaders })
    }
  }
}
