import { setTimeout as wait } from "node:timers/promises"
import type { Chromium } from "../chromium/chromium.ts"
import type { HostDocument } from "../host/host-document.ts"
import { tellStanding } from "../page/frames/document-standing.ts"
import type { PageFrame, PageMessage } from "../page/frames/frame-tree.ts"
import type { NativePage } from "../page/page.ts"
import type { Pages } from "../page/pages.ts"
import { FloatingVideo } from "../page/pictures/floating-video.ts"
import type { PageQuestion, PageQuestions as Questions } from "../shared/page-questions.ts"
import { mayReachOut } from "../shared/reach.ts"
import { unlessGone } from "../unless-gone.ts"
import { askerOf, originOf, type Permissions } from "./askers.ts"
import { CaptureGate } from "./capture-gate.ts"
import { DownloadAllowance } from "./download-allowance.ts"
import { LocationGate } from "./location-gate.ts"
import { GESTURE_MS, NotificationGrants } from "./notifications/grants.ts"
import { OutsideLinks } from "./outside-links.ts"
import { type QuestionScript, questionScripts } from "./question-scripts.ts"
import type { Credentials, NativePermissionCheck, NativeSession, NativeSignInRequest } from "./session.ts"

const AT_ONCE_MS = 100
/** A page that loads anew whenever it is refused still hears a click. */
const PAUSE_MS = 1_000

interface Asked {
  readonly permission: string
  readonly url: string
}

/** The usual names of what Chromium calls otherwise for controlled frames. */
const NAMES: Readonly<Record<string, string>> = {
  clipboardReadWrite: "clipboard-read",
  clipboardSanitizedWrite: "clipboard-sanitized-write",
  filesystem: "fileSystem",
}

/** By the names under which pages look them up. */
const LOOKED_UP = {
  camera: { permission: "media", mediaType: "video" },
  microphone: { permission: "media", mediaType: "audio" },
  geolocation: { permission: "geolocation" },
  display: { permission: "display-capture" },
} satisfies Record<string, Omit<NativePermissionCheck, "page" | "url">>

/** A question of the application's that pages may ask. */
export interface OwnQuestion {
  readonly subject: string
  /** Runs in each document's own world. */
  readonly script: QuestionScript
  readonly answer: (page: NativePage, frame: PageFrame, details: string) => Promise<string>
}

/** Whatever pages ask for, on its way to the handlers of their session. */
export class PageQuestions {
  readonly downloads: DownloadAllowance
  readonly #notifications: NotificationGrants
  readonly #pages: Pages
  readonly #sessionOf: (page: NativePage) => NativeSession
  readonly #captures: CaptureGate
  readonly #locations: LocationGate
  readonly #floatingVideo = new FloatingVideo()
  readonly #hosts = new WeakSet<HostDocument>()
  /** Windows in which the user is choosing what to share. */
  readonly #choosing = new WeakSet<HostDocument>()
  readonly #unattended = new WeakSet<NativePage>()
  readonly #own: ReadonlyArray<OwnQuestion>

  constructor(
    pages: Pages,
    chromium: Chromium,
    sessionOf: (page: NativePage) => NativeSession,
    openExternal: (url: string) => void,
    own: ReadonlyArray<OwnQuestion> = [],
  ) {
    this.#own = own
    this.#pages = pages
    this.#sessionOf = sessionOf
    this.downloads = new DownloadAllowance(pages)
    this.#captures = new CaptureGate(chromium)
    const permissions: Permissions = { ask: (request) => this.#ask(request), holds: (check) => this.#holds(check) }
    this.#locations = new LocationGate(permissions)
    this.#notifications = new NotificationGrants(chromium, pages, permissions, sessionOf)
    new OutsideLinks(pages, permissions, openExternal)
    pages.scripts.push(...questionScripts(own.map(({ script }) => script)))
    pages.on("framed", ({ page, frame }) => {
      this.#listen(frame.host)
      frame.tree.on("message", (message) => this.#hear(page, message))
    })
  }

  /** The user can't see this page: whatever it asks for is refused. */
  refuseAll(page: NativePage): void {
    this.#unattended.add(page)
  }

  /** The answers of a partition have changed. */
  review(partition: string): void {
    this.#notifications.review(partition)
  }

  #listen(host: HostDocument): void {
    if (this.#hosts.has(host)) return
    this.#hosts.add(host)
    const pageOf = (name: string) => this.#pages.all.find(({ frame }) => frame?.name === name)
    host.on("pages.permission", ({ frame, id, ...asked }) => {
      const page = pageOf(frame)
      if (page) void this.#decide(page, asked, (answer) => host.tell("pages.answer", { id, answer }))
    })
    host.on("pages.cardPlaced", ({ frame, place }) => {
      const tree = pageOf(frame)?.frame?.tree
      tree?.send(tree.main, "answer", { id: "card", answer: place })
    })
    host.on("pages.signIn", ({ frame, id, ...request }) => {
      const page = pageOf(frame)
      if (page) void this.#signIn({ page, ...request }).then((answer) => host.tell("pages.answer", { id, answer }))
    })
  }

  async #decide(page: NativePage, asked: Asked, answer: (isAllowed: boolean) => void): Promise<void> {
    const { permission, url } = asked
    if (permission === "download") answer(!this.#unattended.has(page) && this.downloads.mayBegin(page))
    else if (permission === "media") {
      // The user was asked before the page came this far, if it went the proper way.
      const holds = (name: keyof typeof LOOKED_UP) => this.#holds({ page, url, ...LOOKED_UP[name] })
      this.#captures.admit({ camera: holds("camera"), microphone: holds("microphone") }, answer)
    } else {
      const known = permission === "geolocation" ? await this.#locations.decide(page) : undefined
      const isMainFrame = originOf(url) === originOf(page.url)
      if (known !== undefined) answer(known)
      else void this.#ask({ page, permission: NAMES[permission] ?? permission, url, isMainFrame }).then(answer)
    }
  }

  async #ask(request: Parameters<Permissions["ask"]>[0]): Promise<boolean> {
    if (this.#unattended.has(request.page)) return false
    const { requestPermission } = this.#sessionOf(request.page).handlers
    const { mediaTypes = [undefined] } = request
    if (request.page.turnedAway.isOver) {
      const holds = mediaTypes.every((mediaType) => this.#holds({ ...request, mediaType }))
      return holds || wait(PAUSE_MS, false)
    }
    try {
      const answer = requestPermission?.({ mediaTypes: [], ...request })
      return (answer && (await this.#counted(request.page, answer))) ?? false
    } catch (cause) {
      console.error("A permission request failed", cause)
      return false
    }
  }

  /** What has its answer at once was asked of nobody. */
  async #counted<Answer>(page: NativePage, asked: Promise<Answer>): Promise<Answer> {
    const askedAt = performance.now()
    const answer = await asked
    if (!answer && performance.now() - askedAt > AT_ONCE_MS) page.turnedAway.add()
    return answer
  }

  #holds(check: NativePermissionCheck): boolean {
    return !this.#unattended.has(check.page) && this.#sessionOf(check.page).check(check)
  }

  async #signIn(request: NativeSignInRequest): Promise<Credentials | undefined> {
    if (this.#unattended.has(request.page)) return undefined
    if (request.page.turnedAway.isOver) return wait(PAUSE_MS, undefined)
    try {
      const session = this.#sessionOf(request.page)
      const answer = await session.signInBefore?.(request)
      const asked = session.handlers.signIn
      return answer ? await answer.credentials : asked && (await this.#counted(request.page, asked(request)))
    } catch (cause) {
      console.error("A sign-in request failed", cause)
      return undefined
    }
  }

  #hear(page: NativePage, { frame, channel, payload }: PageMessage): void {
    if (channel === "ready" && (page.isDriven || page.turnedAway.isOver)) tellStanding(page, [frame])
    if (channel !== "ask") return
    const { document } = frame
    const mayAsk = mayReachOut(payload.subject, { isClicked: payload.isClicked, isInFront: page.isInSight })
    const answered = mayAsk ? this.#answer(page, frame, payload) : Promise.resolve("denied")
    void answered?.then((answer) => {
      // The next document in the frame may ask under the same number.
      if (frame.document === document) page.frame?.tree.send(frame, "answer", { id: payload.id, answer })
    })
  }

  #answer(page: NativePage, frame: PageFrame, question: PageQuestion): Promise<string> | undefined {
    const { subject, details } = question
    switch (subject) {
      case "media":
        return this.#allowMedia(page, frame, details)
      case "location":
        void this.#locations.ask(page, frame, question)
        return undefined
      case "notifications":
        return this.#notifications.request(page, frame)
      case "copy":
        return Promise.resolve("granted")
      case "color":
        return this.#pickColor(page)
      case "endColor":
        return void (page.isInSight && page.frame?.host.tell("screen.endPicking"))
      case "sight":
        return this.#untilWanted(page)
      case "turnedAway":
        return void page.turnedAway.add()
      case "card":
        return this.#placeCard(page, frame, details)
      case "screen":
        return this.#shareScreen(page, frame, details)
      case "float":
      case "floating":
        return this.#unattended.has(page)
          ? Promise.resolve("denied")
          : this.#floatingVideo.answer(page, frame, question)
      case "forward":
        return this.#comeForward(page)
      case "blocked":
        return this.#unattended.has(page) ? undefined : this.#pages.popups.offer(page, frame, details)
      case "check":
        return this.#lookUp(page, frame, details)
      case "lead":
        return void (frame === page.frame?.tree.main && page.leadItself(details))
      case "own":
        return this.#own.find((own) => own.subject === details.subject)?.answer(page, frame, details.request)
      default:
        // The page's activity hears of the others.
        return undefined
    }
  }

  async #untilWanted(page: NativePage): Promise<string> {
    await page.turnedAway.whenRested()
    await page.whenInSight()
    return "granted"
  }

  async #lookUp(page: NativePage, frame: PageFrame, name: Questions["check"]): Promise<string> {
    if (name === "notifications") return this.#notifications.check(page, frame)
    const { url } = askerOf(page, frame)
    return this.#holds({ page, url, ...LOOKED_UP[name] }) ? "granted" : "default"
  }

  /** Of its own accord a page only comes when its notification was clicked; else the page that opened it may call it. */
  async #comeForward(page: NativePage): Promise<string> {
    const opener = this.#pages.popups.openerOf(page)
    const isCalled = opener?.isInSight && performance.now() - opener.actedAt < GESTURE_MS
    if (!this.#notifications.takeClick(page) && !isCalled) return "denied"
    this.#pages.windowOf(page)?.show()
    page.tell({ _tag: "Summoned" })
    return "granted"
  }

  /** Where the page's own window lies, after it was moved or sized. */
  async #placeCard(page: NativePage, frame: PageFrame, wish: Questions["card"]): Promise<string> {
    if (!page.isPopup || frame !== page.frame?.tree.main) return ""
    // What is no number arrives as null.
    const sides = Object.entries(wish).filter(([, length]) => length !== null)
    const whole = Object.fromEntries(sides.map(([side, length]) => [side, Math.trunc(length)]))
    const place = await unlessGone(page.frame.call("changeCard", whole))
    return place ? JSON.stringify(place) : ""
  }

  /** The user takes a colour from anywhere on the screen. */
  async #pickColor({ frame }: NativePage): Promise<string> {
    const picked = frame?.host.call("screen.pickColor", undefined, { timeout: 0 })
    return (picked && (await unlessGone(picked))) ?? "denied"
  }

  async #allowMedia(page: NativePage, frame: PageFrame, wanted: Questions["media"]): Promise<string> {
    const mediaTypes = (["video", "audio"] as const).filter((kind) => wanted[kind])
    return (await this.#ask({ ...askerOf(page, frame), permission: "media", mediaTypes })) ? "granted" : "denied"
  }

  /** The window's document has the user choose, and captures for the page. */
  async #shareScreen(page: NativePage, frame: PageFrame, { audio, offer }: Questions["screen"]): Promise<string> {
    const { host } = page.frame ?? {}
    const asker = askerOf(page, frame)
    const isAllowed = await this.#ask({ ...asker, permission: "display-capture" })
    if (!host || !isAllowed || !page.isShown || this.#choosing.has(host)) return "denied"
    this.#choosing.add(host)
    try {
      const wish = { site: URL.parse(asker.url)?.host || "this page", offer, audio }
      const sharing = await host.call("screen.share", wish, { timeout: 0 })
      page.hint(frame, "sees what you chose to share.")
      return JSON.stringify(sharing)
    } catch {
      // Chromium reports a choice that was cancelled as a failure.
      return "denied"
    } finally {
      this.#choosing.delete(host)
    }
  }
}
