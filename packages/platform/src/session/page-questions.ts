import type { DevTools } from "../devtools.ts"
import type { HostDocument } from "../host/host-document.ts"
import { unlessGone } from "../page/answers.ts"
import { isolatedWorld, type PageFrame, type PageMessage } from "../page/frame-tree.ts"
import type { NativePage } from "../page/page.ts"
import { DRIVER_WORLD } from "../page/page-scripts.ts"
import type { Pages } from "../page/pages.ts"
import { NotificationGrants } from "./notification-grants.ts"
import { questionScripts } from "./question-scripts.ts"
import type { NativeSession, NativeSignInRequest } from "./session.ts"

interface AskedPermission {
  readonly frame: string
  readonly id: number
  readonly permission: string
  readonly url: string
}

interface AskedSignIn extends Omit<NativeSignInRequest, "page"> {
  readonly frame: string
  readonly id: number
}

/** Chromium's names for controlled frames, as everyone else calls them. */
const NAMES: Readonly<Record<string, string>> = {
  clipboardReadWrite: "clipboard-read",
  clipboardSanitizedWrite: "clipboard-sanitized-write",
  filesystem: "fileSystem",
}
/** How long Chromium may take to ask for the camera or microphone that the page was just allowed. */
const TICKET_MS = 10_000
const MAX_DOWNLOADS = 10
const DOWNLOADS_WITHIN_MS = 5_000

/** Addresses that Chromium shows, or refuses, by itself. */
const SHOWN = /^(https?|about|blob|data|javascript|view-source|filesystem|chrome-extension):/i

const originOf = (url: string): string => URL.parse(url)?.origin ?? "null"

/** A frame without an address of its own speaks for the one that made it. */
const askerOf = (page: NativePage, frame: PageFrame): { url: string; isMainFrame: boolean } => {
  let asker: PageFrame | undefined = frame
  while (asker && !/^(?!about:)./.test(asker.url))
    asker = asker.parentId === undefined ? undefined : page.frame?.tree.get(asker.parentId)
  return { url: asker?.url ?? page.url, isMainFrame: frame.parentId === undefined }
}

/** Whatever pages ask for, on its way to the handlers of their session. */
export class PageQuestions {
  readonly #pages: Pages
  readonly #sessionOf: (page: NativePage) => NativeSession
  readonly #openExternal: (url: string) => void
  readonly #grants = new NotificationGrants()
  readonly #hosts = new WeakSet<HostDocument>()
  /** When each page was allowed a camera or microphone that Chromium hasn't asked about yet. */
  readonly #tickets = new WeakMap<NativePage, Array<number>>()
  readonly #downloads = new WeakMap<NativePage, Array<number>>()
  readonly #leaving = new WeakSet<NativePage>()
  /** Windows in which the user is choosing what to share. */
  readonly #choosing = new WeakSet<HostDocument>()
  readonly #unattended = new WeakSet<NativePage>()
  #devtools: DevTools

  constructor(
    pages: Pages,
    devtools: DevTools,
    sessionOf: (page: NativePage) => NativeSession,
    openExternal: (url: string) => void,
  ) {
    this.#pages = pages
    this.#devtools = devtools
    this.#sessionOf = sessionOf
    this.#openExternal = openExternal
    pages.scripts.push(...questionScripts())
    pages.on("framed", ({ page, frame }) => {
      this.#listen(frame.host)
      frame.tree.on("message", (message) => this.#hear(page, message))
      frame.session.on("Page.frameRequestedNavigation", ({ frameId, reason, url }) => {
        const inner = frame.tree.get(frameId)
        // The one way out of a page that its own documents don't notice.
        if (inner && reason === "initialFrameNavigation" && !SHOWN.test(url)) void this.#leaveFor(page, inner, url)
      })
    })
  }

  watch(devtools: DevTools): void {
    this.#devtools = devtools
    this.#grants.forget()
  }

  /** Nobody sees this page: whatever it asks for is refused. */
  refuseAll(page: NativePage): void {
    this.#unattended.add(page)
  }

  #listen(host: HostDocument): void {
    if (this.#hosts.has(host)) return
    this.#hosts.add(host)
    const pageOf = (name: string) => this.#pages.all.find(({ frame }) => frame?.name === name)
    host.on<AskedPermission>("pages.permission", ({ frame, id, permission, url }) => {
      const page = pageOf(frame)
      if (page) void this.#decide(page, permission, url).then((answer) => host.tell("pages.answer", { id, answer }))
    })
    host.on<AskedSignIn>("pages.signIn", ({ frame, id, ...request }) => {
      const page = pageOf(frame)
      if (page) void this.#signIn({ page, ...request }).then((answer) => host.tell("pages.answer", { id, answer }))
    })
  }

  async #decide(page: NativePage, permission: string, url: string): Promise<boolean> {
    if (permission === "download") return !this.#unattended.has(page) && this.#countDownload(page)
    if (permission === "media") return this.#takeTicket(page)
    const isMainFrame = originOf(url) === originOf(page.url)
    return this.#ask(page, { permission: NAMES[permission] ?? permission, url, isMainFrame })
  }

  async #ask(
    page: NativePage,
    request: { permission: string; url: string; isMainFrame: boolean; mediaTypes?: string[]; externalUrl?: string },
  ): Promise<boolean> {
    if (this.#unattended.has(page)) return false
    try {
      const { requestPermission } = this.#sessionOf(page).handlers
      return (await requestPermission?.({ page, mediaTypes: [], ...request })) ?? false
    } catch (cause) {
      console.error("A permission request failed", cause)
      return false
    }
  }

  async #signIn(request: NativeSignInRequest): Promise<{ username: string; password: string } | undefined> {
    if (this.#unattended.has(request.page)) return undefined
    try {
      return await this.#sessionOf(request.page).handlers.signIn?.(request)
    } catch (cause) {
      console.error("A sign-in request failed", cause)
      return undefined
    }
  }

  #hear(page: NativePage, { frame, channel, payload }: PageMessage): void {
    if (channel === "external") void this.#leaveFor(page, frame, String(payload))
    if (channel !== "ask") return
    const [, id = "", subject = "", details = ""] = /^(\d+) (\w+) ?(.*)$/s.exec(String(payload)) ?? []
    const answers: Record<string, (page: NativePage, frame: PageFrame, details: string) => Promise<string>> = {
      media: (...question) => this.#allowMedia(...question),
      notifications: (...question) => this.#notify(...question),
      screen: (...question) => this.#shareScreen(...question),
    }
    void answers[subject]?.(page, frame, details).then((answer) => this.#reply(frame, id, answer))
  }

  async #reply(frame: PageFrame, id: string, answer: string): Promise<void> {
    const expression = `ferrune.receive("answer", ${JSON.stringify({ id, answer })})`
    await unlessGone(
      isolatedWorld(frame, DRIVER_WORLD).then((contextId) =>
        frame.session.send("Runtime.evaluate", { expression, contextId }),
      ),
    )
  }

  async #allowMedia(page: NativePage, frame: PageFrame, details: string): Promise<string> {
    const mediaTypes = ["video", "audio"].filter((kind) => details.includes(kind))
    const request = { permission: "media", ...askerOf(page, frame), mediaTypes }
    if (!(await this.#ask(page, request))) return "denied"
    this.#tickets.set(page, [...(this.#tickets.get(page) ?? []), Date.now()])
    return "granted"
  }

  /** Chromium doesn't say what a page wants, so it gets nothing that it didn't ask us for first. */
  #takeTicket(page: NativePage): boolean {
    const valid = (this.#tickets.get(page) ?? []).filter((time) => Date.now() - time < TICKET_MS)
    this.#tickets.set(page, valid.slice(1))
    return valid.length > 0
  }

  async #notify(page: NativePage, frame: PageFrame, check: string): Promise<string> {
    const asker = askerOf(page, frame)
    const origin = originOf(asker.url)
    if (this.#unattended.has(page) || origin !== originOf(page.url)) return "denied"
    const isGranted = check
      ? this.#sessionOf(page).check({ page, permission: "notifications", url: asker.url })
      : await this.#ask(page, { permission: "notifications", ...asker })
    await unlessGone(this.#grants.set(this.#devtools, origin, page.partition, isGranted))
    if (isGranted) return "granted"
    return check ? "default" : "denied"
  }

  /** The window's document has the user choose, and captures for the page. */
  async #shareScreen(page: NativePage, frame: PageFrame, details: string): Promise<string> {
    const { host } = page.frame ?? {}
    const isAllowed = await this.#ask(page, { permission: "display-capture", ...askerOf(page, frame) })
    if (!host || !isAllowed || !page.isShown || this.#choosing.has(host)) return "denied"
    this.#choosing.add(host)
    try {
      const [, audio, offer] = /^(audio)? ?(.*)$/s.exec(details) ?? []
      return JSON.stringify(await host.call("screen.share", { offer, audio: audio !== undefined }, { timeout: 0 }))
    } catch {
      // Chromium reports a choice that was cancelled as a failure.
      return "denied"
    } finally {
      this.#choosing.delete(host)
    }
  }

  /** One application at a time: a page could try in a loop. */
  async #leaveFor(page: NativePage, frame: PageFrame, externalUrl: string): Promise<void> {
    if (this.#leaving.has(page)) return
    this.#leaving.add(page)
    const request = {
      permission: "openExternal",
      ...askerOf(page, frame),
      externalUrl,
    }
    if (await this.#ask(page, request)) this.#openExternal(externalUrl)
    this.#leaving.delete(page)
  }

  #countDownload(page: NativePage): boolean {
    const recent = (this.#downloads.get(page) ?? []).filter((time) => Date.now() - time < DOWNLOADS_WITHIN_MS)
    this.#downloads.set(page, [...recent, Date.now()])
    return recent.length < MAX_DOWNLOADS
  }
}
