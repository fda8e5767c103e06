import { unescape as unescapeText } from "node:querystring"
import type { DownloadRequest, SessionFetchOptions, WebAnswer } from "@ferrune/engine"
import type { Protocol } from "devtools-protocol"
import { isOwnCookie } from "../chromium/own-cookies.ts"
import type { NativePage } from "../page/page.ts"
import type { SignInQuestion } from "../shared/host-events.ts"
import type { TimedKinds } from "../shared/host-requests.ts"
import { untilAborted } from "../until-aborted.ts"
import { originOf } from "./askers.ts"
import { type NativeCookie, toNativeCookie, toProtocolCookie } from "./cookies.ts"
import { NativeDownload } from "./download.ts"
import { requestDownload } from "./download-request.ts"
import type { EndingCookies } from "./ending-cookies.ts"
import type { HiddenFrame } from "./hidden-frame.ts"
import { HiddenFrames } from "./hidden-frames.ts"
import { FrameRequest, Redirected } from "./request.ts"
import { requestAsStranger } from "./stranger-request.ts"

export interface NativePermissionRequest {
  readonly page: NativePage
  readonly permission: string
  /** The address of the asking frame. */
  readonly url: string
  readonly isMainFrame: boolean
  /** What a request for "media" wants: "video", "audio" or both. */
  readonly mediaTypes: ReadonlyArray<string>
  /** The address that a request to open an outside application carries. */
  readonly externalUrl?: string | undefined
}

export interface NativePermissionCheck {
  readonly page: NativePage
  readonly permission: string
  readonly url: string
  /** For "media": "video" or "audio". */
  readonly mediaType?: string
}

export interface NativeSignInRequest extends SignInQuestion {
  readonly page: NativePage
}

export interface Credentials {
  readonly username: string
  readonly password: string
}

/** Without credentials the page gets what the server sends to strangers. */
export interface SignInAnswer {
  readonly credentials: Credentials | undefined
}

/** The questions of a partition's pages. Without a handler, or when it fails, the answer is no. */
export interface NativeSessionHandlers {
  readonly requestPermission?: (request: NativePermissionRequest) => Promise<boolean>
  /** Whether the page holds a permission already. */
  readonly checkPermission?: (check: NativePermissionCheck) => boolean
  /** The origins that may notify in every page. */
  readonly notifyingOrigins?: () => ReadonlyArray<string>
  /** The user blocked a site where its notifications are drawn. */
  readonly blockNotifications?: (origin: string) => void
  readonly signIn?: (request: NativeSignInRequest) => Promise<Credentials | undefined>
  /** Says where the file goes with `saveTo` before it returns; otherwise nothing is saved. */
  readonly download?: (download: NativeDownload) => void
}

/** Whether what a partition's pages store stays on the disk. */
export const isKept = (partition: string): boolean => partition.startsWith("persist:")

const MOST_REDIRECTS = 10

const nothing = async () => {}
const NO_ACTIONS = { pause: nothing, resume: nothing, cancel: nothing }

/** What pages of one partition share: cookies, storage, cache, downloads and the answers to their questions. */
export class NativeSession {
  readonly partition: string
  handlers: NativeSessionHandlers = {}
  /** Is asked before the user, who is asked only when it says nothing. */
  signInBefore: ((request: NativeSignInRequest) => Promise<SignInAnswer | undefined>) | undefined
  /** Nothing of an in-memory partition is copied. */
  readonly endingCookies: EndingCookies | undefined
  readonly #frames: HiddenFrames
  readonly #blankFrames: HiddenFrames
  readonly #whenDownloading: (frame: HiddenFrame, request?: DownloadRequest) => Promise<void>
  readonly #leaveDevices: (areCleared: boolean) => void

  constructor(
    partition: string,
    openFrame: (isBlank: boolean) => Promise<HiddenFrame>,
    whenDownloading: (frame: HiddenFrame, request?: DownloadRequest) => Promise<void>,
    leaveDevices: (areCleared: boolean) => void,
    endingCookies?: EndingCookies,
  ) {
    this.partition = partition
    this.endingCookies = endingCookies
    this.#frames = new HiddenFrames(() => openFrame(false))
    this.#blankFrames = new HiddenFrames(() => openFrame(true))
    this.#whenDownloading = whenDownloading
    this.#leaveDevices = leaveDevices
    if (!this.isPersistent) leaveDevices(false)
  }

  get isPersistent(): boolean {
    return isKept(this.partition)
  }

  /** A page of the partition that is there anyway spares opening a hidden one. */
  async cookies(page?: NativePage): Promise<ReadonlyArray<NativeCookie>> {
    const read = async ({ session }: Pick<HiddenFrame, "session">) => {
      const { cookies } = await session.send("Network.getAllCookies")
      return cookies.filter((cookie) => !isOwnCookie(cookie)).map(toNativeCookie)
    }
    return page?.frame ? read(page.frame) : this.#frames.share(read)
  }

  /** Those that end with the browser, which puts them back at the next start. */
  async copyCookies(frame?: Pick<HiddenFrame, "session">): Promise<void> {
    const copy = async ({ session }: Pick<HiddenFrame, "session">) => this.endingCookies?.copy(session)
    await (frame ? copy(frame) : this.#frames.share(copy))
  }

  /** As the header of a request to this address carries them. */
  cookiesFor(url: string): Promise<string> {
    return this.#frames.share(async ({ session }) => {
      const { cookies } = await session.send("Network.getCookies", { urls: [url] })
      return cookies.map(({ name, value }) => (name === "" ? value : `${name}=${value}`)).join("; ")
    })
  }

  setCookie(cookie: NativeCookie): Promise<void> {
    return this.#frames.share(async ({ session }) => {
      const { success } = await session.send("Network.setCookie", toProtocolCookie(cookie))
      if (!success) throw new Error(`The cookie "${cookie.name}" was refused`)
    })
  }

  /** Clears what pages have stored, or what one origin has: everything, or the kinds that the protocol has a name for. */
  clearData(origin = "*", kinds: ReadonlyArray<Protocol.Storage.StorageType> = ["all"]): Promise<void> {
    if (kinds.includes("all") && this.isPersistent) this.#leaveDevices(true)
    return this.#clear(async ({ session }) => {
      await session.send("Storage.clearDataForOrigin", { origin, storageTypes: kinds.join() }, { timeout: 60_000 })
      if (origin === "*" || !kinds.some((kind) => kind === "all" || kind === "cookies")) return
      // Chromium leaves the cookies that the origin shares with its neighbours, and with them the login.
      const { hostname } = new URL(origin)
      const { cookies } = await session.send("Network.getAllCookies")
      const sent = cookies.filter(({ domain }) => domain.startsWith(".") && `.${hostname}`.endsWith(domain))
      await Promise.all(
        sent.map(({ name, domain, path }) => session.send("Network.deleteCookies", { name, domain, path })),
      )
    })
  }

  clearSince(since: number, kinds: TimedKinds): Promise<void> {
    return this.#clear((frame) => frame.clear(this.partition, kinds, since))
  }

  #clear(clear: (frame: HiddenFrame) => Promise<void>): Promise<void> {
    return this.#frames.share((frame) =>
      this.endingCookies ? this.endingCookies.clear(frame.session, () => clear(frame)) : clear(frame),
    )
  }

  /** A request with the partition's cookies, also those that no script may read. */
  async fetch(url: string, options: SessionFetchOptions = {}): Promise<WebAnswer> {
    if (!/^https?:/i.test(url)) throw new Error("Only web addresses can be fetched")
    const { forPage, signal } = options
    if (forPage === undefined)
      return this.#frames.borrow(({ session }) => new FrameRequest(session, url, options).run())
    signal?.throwIfAborted()
    // Pages of extensions may show what lies on this machine or the local network.
    const answer = forPage.startsWith("chrome-extension:")
      ? this.#blankFrames.share((frame) => requestAsStranger(frame, url, options))
      : this.#fetchFor(originOf(forPage), url, options)
    return untilAborted(answer, signal)
  }

  /** A page gets what is on its own site as its user does, and everything else as a stranger. */
  async #fetchFor(site: string, url: string, options: SessionFetchOptions, redirects = 0): Promise<WebAnswer> {
    if (originOf(url) !== site) return this.#frames.share((frame) => requestAsStranger(frame, url, options))
    try {
      const request = { ...options, redirect: "error" } as const
      return await this.#frames.borrow(({ session }) => new FrameRequest(session, url, request).run())
    } catch (cause) {
      if (!(cause instanceof Redirected) || options.redirect === "error" || redirects === MOST_REDIRECTS) throw cause
      return this.#fetchFor(site, cause.to, options, redirects + 1)
    }
  }

  /** The file arrives through the download handler, at once an interrupted one when it can't be had. */
  async download(url: string, request?: DownloadRequest): Promise<void> {
    try {
      await this.#frames.borrow((frame) => requestDownload(frame.session, url, this.#whenDownloading(frame, request)))
    } catch (cause) {
      console.error("A download did not begin", cause)
      const suggestedName = unescapeText(URL.parse(url)?.pathname.split("/").at(-1) ?? "") || "download"
      const failed = new NativeDownload({ url, suggestedName }, NO_ACTIONS)
      failed.request = request
      this.announce(failed)
      failed.fail()
    }
  }

  check(check: NativePermissionCheck): boolean {
    try {
      return this.handlers.checkPermission?.(check) ?? false
    } catch (cause) {
      console.error("A permission check failed", cause)
      return false
    }
  }

  announce(download: NativeDownload): void {
    try {
      this.handlers.download?.(download)
    } catch (cause) {
      console.error("A download was not taken", cause)
    }
  }

  close(): void {
    this.handlers = {}
    this.#frames.close()
    this.#blankFrames.close()
  }
}
