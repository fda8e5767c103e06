import type { Protocol } from "devtools-protocol"
import type { DevTools, DevToolsSession } from "../../devtools.ts"
import { EXTENSION_FILES } from "../../shared/extension-files.ts"
import { openHeaders } from "../../shared/open-policy.ts"
import { unlessGone } from "../../unless-gone.ts"
import { besideWorker } from "../frames/beside-worker.ts"
import type { PageFrame } from "../frames/frame-tree.ts"
import { SHARED_WORKERS } from "../frames/page-targets.ts"
import type { NativePage } from "../page.ts"
import type { Interception } from "./interception.ts"
import type { RequestRules } from "./request-rules.ts"

const REST_CHECK_MS = 60_000
const EXTENSION_FILE = new RegExp(`^https://[^./]+\\.${EXTENSION_FILES.replaceAll(".", "\\.")}/`)

/** What a worker of that address names as its origin: one that has no address of its own may have its page's, or none. */
const NO_ORIGIN = "null"
const originOf = (url: string): string | undefined =>
  /^((blob:)?https?|data):/.test(url) ? URL.parse(url)?.origin : undefined

const hasAddress = (url: string): boolean => /^https?:/.test(url)

/** A worker that passes on what its page wants sets the page's headers, and Chromium names no type. */
const typeOf = ({ request, resourceType }: Protocol.Fetch.RequestPausedEvent): string => {
  const [, accepted] = /^(text\/html|text\/css|image)\b/.exec(request.headers.Accept ?? "") ?? []
  if (accepted === "text/html") return "main_frame"
  if (accepted !== undefined) return accepted === "image" ? "image" : "stylesheet"
  const path = URL.parse(request.url)?.pathname ?? ""
  if (resourceType === "Script" || /\.m?js$/i.test(path)) return "script"
  return /\.(?:woff2?|ttf|otf)$/i.test(path) ? "font" : "xmlhttprequest"
}

/** For a document that the worker passes on. Chromium reads its headers only once the worker has answered. */
const openAnswer = ({ responseStatusCode: responseCode, responseHeaders = [] }: Protocol.Fetch.RequestPausedEvent) => {
  const isBinding = ({ name }: Protocol.Fetch.HeaderEntry) =>
    /^(content-security-policy|timing-allow-origin)$/i.test(name)
  const headers = new Headers(responseHeaders.filter(isBinding).map(({ name, value }) => [name, value]))
  if (!openHeaders(headers, true)) return undefined
  const changed = [...headers].map(([name, value]) => ({ name, value }))
  return { responseCode, responseHeaders: [...responseHeaders.filter((header) => !isBinding(header)), ...changed] }
}

/**
 * Holds against the rules what service workers and shared workers request, of which no window hears. By the protocol it pauses,
 * which costs time, and such a worker doesn't rest by itself: so there is this only where a partition has rules.
 */
export class WorkerRequests {
  readonly #devtools: DevTools
  readonly #pages: () => ReadonlyArray<NativePage>
  readonly #rules: RequestRules
  readonly #interception: Interception
  readonly #watched = new Set<string>()

  constructor(
    devtools: DevTools,
    pages: () => ReadonlyArray<NativePage>,
    rules: RequestRules,
    interception: Interception,
  ) {
    this.#devtools = devtools
    this.#pages = pages
    this.#rules = rules
    this.#interception = interception
    rules.on("begun", () => void unlessGone(this.#catchUp()))
  }

  /** Before a worker without an address of its own runs. Others are still to be fetched. */
  watchFirst(
    worker: DevToolsSession,
    { targetId, url }: Protocol.Target.TargetInfo,
  ): Promise<boolean | undefined> | undefined {
    if (hasAddress(url) || originOf(url) === undefined || this.#rules.partitions.size === 0) return undefined
    return unlessGone(this.watch(targetId, url, worker))
  }

  /** Settles when its requests pause, and gives whether they do. */
  async watch(targetId: string, url: string, first?: DevToolsSession): Promise<boolean> {
    const origin = originOf(url)
    if (origin === undefined || this.#watched.has(targetId) || this.#rules.partitions.size === 0) return false
    this.#watched.add(targetId)
    const worker = first ?? (await this.#devtools.attach(targetId))
    void worker.closed.then(() => this.#watched.delete(targetId))
    const found = this.#partitionOf(hasAddress(url) ? worker : undefined, origin)
    const hear = (event: Protocol.Fetch.RequestPausedEvent, session = worker) =>
      unlessGone(found.then((partition = "") => this.#decide(session, partition, origin, event)))
    worker.on("Fetch.requestPaused", (event) => void hear(event))
    // The others get their way to the network before any session of theirs is there.
    const enabled = hasAddress(url)
      ? worker.send("Fetch.enable", { patterns: [{ urlPattern: "http*" }] })
      : this.#interception.watchWorker(worker, targetId, hear)
    const [partition] = await Promise.all([found, enabled])
    if (partition === undefined || !this.#rules.partitions.has(partition)) {
      if (!first) await worker.detach()
      return false
    }
    // It is a shared worker then, which ends with its pages, and nothing tells which those are.
    if (origin === NO_ORIGIN) return true
    const isInUse = () => this.#framesAt(partition, origin).length > 0
    const check = () => {
      if (isInUse()) timer = setTimeout(check, REST_CHECK_MS).unref()
      else void unlessGone(this.#end(worker, targetId))
    }
    let timer = setTimeout(check, REST_CHECK_MS).unref()
    void worker.closed.then(() => clearTimeout(timer))
    return true
  }

  /** Chromium keeps what is still attached, and a worker that starts again there answers nothing. */
  async #end(worker: DevToolsSession, targetId: string): Promise<void> {
    await this.#devtools.browser.send("Target.closeTarget", { targetId })
    await worker.detach()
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

  #framesAt(partition: string, origin: string): ReadonlyArray<PageFrame> {
    const own = this.#pages().filter((page) => page.partition === partition)
    const isThere = ({ url }: PageFrame) => origin !== NO_ORIGIN && originOf(url) === origin
    return own.flatMap(({ frames }) => frames.filter(isThere))
  }

  async #partitionOf(worker: DevToolsSession | undefined, origin: string): Promise<string | undefined> {
    // A page that is still loading may not answer.
    const pages = this.#pages().toSorted((a, b) => Number(b.isLoading) - Number(a.isLoading))
    const one = new Map(pages.map((page) => [page.partition, page]))
    const [first, ...others] = one.values()
    if (others.length === 0) return first?.partition
    const [beside] = worker ? await besideWorker(worker, [...one.values()]) : []
    // Shared workers take no cookie, but have a page of their site.
    const [only, ...more] = [...one.keys()].filter((partition) => this.#framesAt(partition, origin).length > 0)
    return beside?.partition ?? (more.length === 0 ? only : undefined)
  }

  async #decide(
    worker: DevToolsSession,
    partition: string,
    origin: string,
    event: Protocol.Fetch.RequestPausedEvent,
  ): Promise<void> {
    const { requestId, request } = event
    if (EXTENSION_FILE.test(request.url)) {
      // Whatever the worker's site may load, any of its pages may.
      const frameId = this.#framesAt(partition, origin)[0]?.id ?? ""
      return this.#interception.answerWorker(worker, { ...event, frameId })
    }
    if (event.responseStatusCode !== undefined || event.responseErrorReason !== undefined) {
      const opened = openAnswer(event)
      await worker.send(opened ? "Fetch.continueResponse" : "Fetch.continueRequest", { requestId, ...opened })
      return
    }
    const type = typeOf(event)
    const verdict = await this.#rules.judgeForWorker(partition, origin, type, request)
    const interceptResponse = type === "main_frame" && this.#rules.isVisited(partition, request.url)
    if (verdict === undefined) await worker.send("Fetch.continueRequest", { requestId, interceptResponse })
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
