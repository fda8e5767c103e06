import { Emitter } from "../../emitter.ts"
import type { HostDocument } from "../../host/host-document.ts"
import { callOf } from "../../script-call.ts"
import { isOpenTo } from "../../shared/address-pattern.ts"
import type { AbortedLoad } from "../../shared/host-events.ts"
import type { AppliedRule, OwnJudgement, OwnRequest, RulesReach } from "../../shared/rules/applied-rule.ts"
import type { CompiledRules } from "../../shared/rules/rule-index.ts"
import { withoutFragment } from "../../shared/without-fragment.ts"
import { unlessGone } from "../../unless-gone.ts"
import type { Windows } from "../../window/windows.ts"
import type { ControlledFrame } from "../frames/controlled-frame.ts"
import type { NativePage } from "../page.ts"
import { FOLDING_SCRIPT } from "../scripts/document-scripts.ts"
import { runIsolated } from "../scripts/frame-scripts.ts"
import { DRIVER_WORLD } from "../scripts/page-scripts.ts"
import type { PausedRequest, RequestAnswer } from "./interception.ts"

interface RuleSetName {
  readonly partition: string
  /** Whose rules they are: what one lets pass, another may still block. */
  readonly extension: string
  readonly set: string
}

export interface RuleApplied extends Omit<AppliedRule, "frame"> {
  readonly page: NativePage
}

/** A rule leads a page to one of its extension's own pages. */
interface RuleOpened {
  readonly page: NativePage
  readonly extension: string
  readonly url: string
}

interface RequestRulesEvents {
  readonly applied: RuleApplied
  readonly opened: RuleOpened
  /** A partition has rules now. */
  readonly begun: string
}

/** Rules as `textOf` writes them. A window reads a file ten times as fast as it gets the same through the pipe. */
export type RulesText = { readonly file: string } | { readonly text: string }
/** Reads the rules anew for each window, since they are too many to be kept. */
type ReadRules = () => Promise<RulesText>

const NO_PAGE = -1
const ERR_BLOCKED_BY_CLIENT = -20
const OWN_PAGE = /^chrome-extension:/
const PIECE_LETTERS = 200_000
/** A window that is busy would otherwise be left without a whole list of rules. */
const PATIENCE = { timeout: 0 }

const piecesOf = (text: string): ReadonlyArray<string> =>
  Array.from({ length: Math.ceil(text.length / PIECE_LETTERS) }, (_, piece) =>
    text.slice(piece * PIECE_LETTERS, (piece + 1) * PIECE_LETTERS),
  )

const base64Of = ({ buffer, byteOffset, byteLength }: Uint32Array): string =>
  Buffer.from(buffer, byteOffset, byteLength).toString("base64")

export const textOf = ({ places, table, ...rules }: CompiledRules): string =>
  JSON.stringify({ ...rules, places: base64Of(places), table: base64Of(table) })

const keyOf = ({ partition, extension, set }: RuleSetName): string => `${partition} ${extension} ${set}`

/**
 * Declarative rules for the requests of a partition's pages. Chromium's own never reach controlled frames, so the windows that
 * hold them decide. The protocol could too, and would make a page with many scripts half as slow again.
 */
export class RequestRules extends Emitter<RequestRulesEvents> {
  readonly #windows: Windows
  readonly #pages: () => ReadonlyArray<NativePage>
  readonly #sets = new Map<string, { readonly name: RuleSetName; readonly read: ReadRules }>()
  readonly #sending = new Map<string, Promise<unknown>>()
  readonly #reaches = new Map<string, RulesReach>()
  /** By frame or target: a new window's first request may come before the page that shows it. */
  readonly #early = new Map<string, Omit<RuleOpened, "page">>()
  /** Likewise: pages that don't show their frame yet, though its requests are watched. */
  readonly #opening = new Map<string, NativePage>()

  /** By frame, the document that a rule last kept from it. */
  readonly #blocked = new Map<string, string>()

  constructor(windows: Windows, pages: () => ReadonlyArray<NativePage>) {
    super()
    this.#windows = windows
    this.#pages = pages
    windows.on("opened", (host) => {
      host.on("rules.applied", (applied) => this.#tell(applied))
      host.on("rules.opened", ({ frame, ...opened }) => this.#lead(frame, opened))
      for (const reach of this.#reaches.values()) host.tell("rules.reach", reach)
      void windows.whenFirstDrawn().then(() => {
        for (const { name, read } of this.#sets.values()) void this.#send(host, name, read)
      })
    })
  }

  /** Without `read` the set goes. Settles when the rules count in every window. */
  async set(name: RuleSetName, read?: ReadRules): Promise<void> {
    const hadRules = this.#hasRules(name.partition)
    if (read) this.#sets.set(keyOf(name), { name, read })
    else this.#sets.delete(keyOf(name))
    const hosts = this.#windows.all.flatMap(({ host }) => (host && !host.isClosed ? [host] : []))
    await Promise.all(hosts.map((host) => this.#send(host, name, read)))
    for (const page of this.#pages()) if (page.frame) void unlessGone(this.watch(page, page.frame))
    if (read && !hadRules) this.emit("begun", name.partition)
  }

  /** Those that have rules. */
  get partitions(): ReadonlySet<string> {
    return new Set(this.#sets.values().map(({ name }) => name.partition))
  }

  reach({ called, ...general }: RulesReach): void {
    const numbers = new Map(this.#pages().map(({ id, tabId }) => [id, tabId]))
    // Windows know pages by the numbers that extensions have for them.
    const reach = {
      ...general,
      called: called.map(([page, origin]) => [numbers.get(page) ?? NO_PAGE, origin] as const),
    }
    this.#reaches.set(`${reach.partition} ${reach.extension}`, reach)
    for (const { host } of this.#windows.all) if (host && !host.isClosed) host.tell("rules.reach", reach)
  }

  /** Whether an extension may add something to the document there. */
  isVisited(partition: string, url: string): boolean {
    const own = this.#reaches.values().filter((reach) => reach.partition === partition)
    return own.some(({ visited }) => isOpenTo(visited, url))
  }

  /** Has the page's requests held against the rules, if there are any for it. */
  async watch(page: NativePage, { host, name: frame, targetId }: ControlledFrame): Promise<void> {
    const { tabId, partition, url } = page
    if (!this.#hasRules(partition)) return
    await host.call("rules.watch", { frame, page: tabId, partition, url })
    const names = [frame, targetId]
    const early = this.#early.get(frame) ?? this.#early.get(targetId)
    for (const name of names) {
      this.#early.delete(name)
      this.#opening.set(name, page)
    }
    if (early) this.#lead(frame, early)
    void unlessGone(page.opened()).then(() => names.forEach((name) => this.#opening.delete(name)))
  }

  /** Holds against the rules what a window asks for first: it may have no frame yet whose requests are watched. */
  async decideFirst(opener: NativePage, { url, frameId }: PausedRequest): Promise<RequestAnswer | undefined> {
    const { partition, frame } = opener
    if (frame === undefined || !this.#hasRules(partition)) return undefined
    const initiator = URL.parse(opener.url)?.hostname ?? ""
    const asked = { partition, url, initiator, method: "get", page: NO_PAGE }
    const verdict = await unlessGone(frame.host.call("rules.judge", asked, PATIENCE))
    if (!verdict) return undefined
    const { extension, redirect } = verdict
    if (redirect && !OWN_PAGE.test(redirect))
      return { _tag: "Fulfill", status: 307, headers: { location: redirect }, body: "" }
    if (redirect === undefined) return this.#block(frameId, url)
    this.#lead(frameId, { extension, url: redirect })
    return { _tag: "Deny" }
  }

  async decide(page: NativePage, { url, method, frameId }: PausedRequest): Promise<RequestAnswer | undefined> {
    const { partition, frame, tabId } = page
    // A page that is still opening has its rules in every window.
    const host = frame?.host ?? this.#windows.all.find((window) => window.host)?.host
    if (host === undefined || !this.#hasRules(partition)) return undefined
    const asked = { partition, url: withoutFragment(url), initiator: "", method: method.toLowerCase(), page: tabId }
    const verdict = await unlessGone(host.call("rules.judge", asked, PATIENCE))
    return verdict && verdict.redirect === undefined ? this.#block(frameId, url) : undefined
  }

  /** Frames alone can be given an extension's own files: a worker gets nothing in their place. */
  async judgeForWorker(
    partition: string,
    origin: string,
    type: string,
    { url, method }: Pick<PausedRequest, "url" | "method">,
  ): Promise<{ readonly redirect: string | undefined } | undefined> {
    const host = this.#windows.all.find((window) => window.host)?.host
    const initiator = URL.parse(origin)?.hostname ?? ""
    const asker = { initiator, asker: `${origin}/`, top: initiator }
    const asked = { partition, url, ...asker, type, method: method.toLowerCase(), page: NO_PAGE }
    const verdict = host && (await unlessGone(host.call("rules.judge", asked, PATIENCE)))
    return verdict && { redirect: OWN_PAGE.test(verdict.redirect ?? "") ? undefined : verdict.redirect }
  }

  /** Chromium has all extensions in a session of its own, whose requests no window sees. */
  async judgeOwn(request: OwnRequest): Promise<OwnJudgement | undefined> {
    const { partition, extension } = request
    const isRuled = this.#sets.values().some(({ name }) => name.partition === partition && name.extension === extension)
    const host = isRuled ? this.#windows.all.find((window) => window.host)?.host : undefined
    return host?.call("rules.judgeOwn", request, PATIENCE)
  }

  /** Chromium drops a document that is blocked as such, and the page would stay as it was without a word. */
  #block(frameId: string, url: string): RequestAnswer {
    this.#blocked.set(frameId, withoutFragment(url))
    return { _tag: "Fail" }
  }

  explain({ frame }: NativePage, load: AbortedLoad): AbortedLoad {
    const target = frame?.targetId ?? ""
    if (!load.isMainFrame || this.#blocked.get(target) !== withoutFragment(load.url)) return load
    this.#blocked.delete(target)
    return { ...load, code: ERR_BLOCKED_BY_CLIENT, reason: "ERR_BLOCKED_BY_CLIENT" }
  }

  #hasRules(partition: string): boolean {
    return this.#sets.values().some(({ name }) => name.partition === partition)
  }

  #lead(name: string, opened: Omit<RuleOpened, "page">): void {
    const isShown = ({ frame }: NativePage) => frame?.name === name || frame?.targetId === name
    const page = this.#opening.get(name) ?? this.#pages().find(isShown)
    if (page) void unlessGone(page.opened().then(() => this.emit("opened", { ...opened, page })))
    else this.#early.set(name, opened)
  }

  /** One after the other, or an older state of a set could come last. */
  #send(host: HostDocument, name: RuleSetName, read: ReadRules | undefined): Promise<unknown> {
    const key = `${host.targetId} ${keyOf(name)}`
    const sending = (this.#sending.get(key) ?? Promise.resolve()).then(() =>
      unlessGone(this.#sendNow(host, name, read)),
    )
    this.#sending.set(key, sending)
    void sending.then(() => this.#sending.get(key) === sending && this.#sending.delete(key))
    return sending
  }

  async #sendNow(host: HostDocument, name: RuleSetName, read: ReadRules | undefined): Promise<void> {
    const rules = await read?.()
    if (rules && "file" in rules) await this.#carry(host, name, rules.file)
    else if (rules) for (const piece of piecesOf(rules.text)) await host.call("rules.add", { ...name, piece }, PATIENCE)
    if (!(await host.call("rules.use", name, PATIENCE))) return
    const { EXPRESSIONS_SCRIPT } = await import("./document-scripts.ts")
    await host.hand("rules.learn", EXPRESSIONS_SCRIPT)
  }

  async #carry(host: HostDocument, name: RuleSetName, file: string): Promise<void> {
    const objectId = await host.reach("rules.carrier", name, PATIENCE)
    await host.session.send("DOM.setFileInputFiles", { objectId, files: [file] }, PATIENCE)
    await host.session.send("Runtime.releaseObject", { objectId })
  }

  #tell(applied: ReadonlyArray<AppliedRule>): void {
    const pages = new Map(this.#pages().map((page) => [page.frame?.name, page]))
    for (const { frame, ...rule } of applied) {
      const page = pages.get(frame)
      if (page) this.emit("applied", { ...rule, page })
    }
    const pictures = applied.filter(({ blocks, request }) => blocks && request.type === "image")
    for (const [name, blocked] of Map.groupBy(pictures, ({ frame }) => frame))
      for (const frame of pages.get(name)?.frames ?? []) {
        const urls = blocked.flatMap(({ request }) => (request.asker === withoutFragment(frame.url) ? request.url : []))
        if (urls.length > 0) void unlessGone(runIsolated(frame, DRIVER_WORLD, callOf(FOLDING_SCRIPT, "fold", urls)))
      }
  }
}
