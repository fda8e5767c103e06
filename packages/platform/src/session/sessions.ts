/*
 * Keeps one `NativeSession` for each partition and ties them to the one Chromium. `from` makes a
 * session at its first use and hands it the means to open hidden frames and, for a kept partition,
 * to copy its ending cookies. Each start of Chromium renews the cookie key and sets downloads and
 * certificates watching, while a timer and `beforeLast` have the cookies copied. A download is led
 * back from the frame it begins in to a session by `#originOf`, which looks among our own requests
 * first, then our documents, then the pages.
 */
import { join } from "node:path"
import type { DownloadRequest } from "@ferrune/engine"
import { openCookieKey } from "../chromium/own-cookies.ts"
import { forgetDigests } from "../chromium/starting/notes.ts"
import type { KeyStore } from "../desktop/key-store.ts"
import { openWithSystem } from "../desktop/opener.ts"
import type { HostDocument } from "../host/host-document.ts"
import type { NativePage } from "../page/page.ts"
import type { Pages } from "../page/pages.ts"
import type { Windows } from "../window/windows.ts"
import { Certificates } from "./certificates.ts"
import { type DownloadOrigin, Downloads } from "./downloads.ts"
import { EndingCookies } from "./ending-cookies.ts"
import { grantFreePermissions } from "./free-permissions.ts"
import { HiddenFrame } from "./hidden-frame.ts"
import { type OwnQuestion, PageQuestions } from "./page-questions.ts"
import { isKept, NativeSession } from "./session.ts"

const WINDOW_TIMEOUT_MS = 20_000
const WINDOW_PAUSE_MS = 25
/** Nothing tells that a site has changed a cookie. */
const COPIES_EVERY_MS = 5_000

/**
 * `begun` resolves the promise that `#whenDownloading` gave out.
 */
interface OwnDownload {
  readonly session: NativeSession
  readonly request: DownloadRequest | undefined
  readonly begun: () => void
}

/** The sessions of all partitions, and what Chromium has only one of for them all. */
export class Sessions {
  readonly certificates: Certificates
  readonly questions: PageQuestions
  readonly #windows: Windows
  readonly #pages: Pages
  readonly #downloads: Downloads
  readonly #sessions = new Map<string, NativeSession>()
  #cookieKey: Promise<KeyStore> | undefined
  /** Downloads that we asked for, by the hidden frame that they start in. */
  readonly #own = new Map<string, OwnDownload>()

  /** `downloadFolder` is for files on their way alone: it is emptied at every start. */
  constructor(windows: Windows, pages: Pages, downloadFolder: string, ownQuestions: ReadonlyArray<OwnQuestion> = []) {
    this.#windows = windows
    this.#pages = pages
    this.certificates = new Certificates(pages)
    this.#downloads = new Downloads(downloadFolder, (frameId) => this.#originOf(frameId))
    const sessionOf = (page: NativePage) => this.from(page.partition)
    this.questions = new PageQuestions(pages, windows.chromium, sessionOf, openWithSystem, ownQuestions)
    windows.chromium.whenStarted((devtools) => {
      // The kept promise belongs to the Chromium before; left in place, `#openCookieKey` would
      // return it again.
      this.#cookieKey = undefined
      // This call only opens the key early. Its failure may be dropped, since the next caller
      // tries again and gets its own.
      this.#openCookieKey().catch(() => {})
      void windows.whenFirstDrawn().then(() => grantFreePermissions(devtools.browser))
      Promise.all([this.#downloads.watch(devtools), this.certificates.watch(devtools)]).catch((cause: unknown) =>
        console.error("Sessions could not be prepared", cause),
      )
    })
    pages.preparePartition = async (partition, session) => {
      if (isKept(partition)) await this.from(partition).endingCookies?.restore(session)
    }
    // The timer alone does not keep the process alive.
    setInterval(() => this.#copyAll(false), COPIES_EVERY_MS).unref()
    windows.chromium.on("gone", () => this.#sessions.forEach(({ endingCookies }) => endingCookies?.lose()))
    windows.beforeLast.push(() => this.#copyAll(true))
  }

  from(partition: string): NativeSession {
    const known = this.#sessions.get(partition)
    if (known) return known
    const { chromium } = this.#windows
    const copy = join(chromium.profileFolder, `Ending Cookies ${encodeURIComponent(partition)}`)
    // The callbacks name `session` before it is assigned, which works because they run only once a
    // frame or a download is wanted, after the constructor has returned.
    const session: NativeSession = new NativeSession(
      partition,
      async (isBlank) => {
        const frame = await HiddenFrame.open(this.#pages, await this.#host(), partition, isBlank)
        // Awaited before the frame is handed over, so that whatever the session sends through it
        // comes after the cookies are restored.
        await session.endingCookies?.restore(frame.session)
        return frame
      },
      (frame, request) => this.#whenDownloading(session, frame, request),
      (areCleared) => chromium.leaveDevices(areCleared),
      isKept(partition) ? new EndingCookies(copy, () => this.#openCookieKey()) : undefined,
    )
    this.#sessions.set(partition, session)
    return session
  }

  /** Opened once for each Chromium, and again where that failed. */
  #openCookieKey(): Promise<KeyStore> {
    const key = this.#cookieKey ?? openCookieKey(this.#windows.chromium.devtools.browser)
    this.#cookieKey = key
    key.catch(() => {
      // Chromium may have started anew while this attempt was under way. The comparison keeps its
      // late failure from throwing away the newer key.
      if (this.#cookieKey === key) this.#cookieKey = undefined
    })
    return key
  }

  /** What an in-memory partition held is gone afterwards. */
  async forget(session: NativeSession): Promise<void> {
    // A second call for the same session ends here, and so does one for a session whose partition
    // has a newer one by now.
    if (this.#sessions.get(session.partition) !== session) return
    // Removed before the first wait, so `from` gives out a new session while this one is still
    // being cleared.
    this.#sessions.delete(session.partition)
    this.#pages.spelling.forget(session.partition)
    // Without a window Chromium is about to end, and the partition with it.
    if (!session.isPersistent && this.#openHost) await session.clearData()
    // Has to follow `clearData`, which works through the hidden frames that this closes.
    session.close()
    if (!session.isPersistent) forgetDigests(this.#windows.chromium.profileFolder)
  }

  /** Where a partition has no frame, its cookies have hardly changed since the last time. */
  async #copyAll(alsoWithoutFrame: boolean): Promise<void> {
    // In-memory partitions drop out here, as they have no `endingCookies`.
    const used = [...this.#sessions.values()].filter(({ endingCookies }) => endingCookies?.areBack)
    // Each copy catches its own failure, so one partition neither holds up the others nor makes
    // `Promise.all` reject.
    const copy = async (session: NativeSession) => {
      try {
        // There may be no time to open a hidden frame.
        const frame = await this.#pages.frameIn(session.partition)
        // Without a frame, `copyCookies` turns to the session's hidden ones. The timer avoids
        // that, and only the last copy accepts it.
        if (frame || alsoWithoutFrame) await session.copyCookies(frame)
      } catch (cause) {
        // Once Chromium has ended, a failure is to be expected and not worth a message.
        if (this.#windows.chromium.isRunning) console.error("Cookies were not copied", cause)
      }
    }
    await Promise.all(used.map(copy))
  }

  #originOf(frameId: string): DownloadOrigin | undefined {
    const own = this.#own.get(frameId)
    if (own) {
      // An entry serves one download: a later one from the same frame is no longer taken for ours.
      this.#own.delete(frameId)
      own.begun()
      return {
        announce: (download) => {
          // Set before `announce`, so that the download handler already finds the request on it.
          download.request = own.request
          own.session.announce(download)
        },
      }
    }
    const document = this.#windows.schemes.documentIn(frameId)
    if (document) {
      const below = this.#pages.extensionPages.pageBelow(document)
      return below && this.questions.downloads.takeAbove(below) ? this.#originIn(below) : undefined
    }
    const page = this.#pages.ofFrame(frameId)
    page?.gaps.keepsDocument(frameId)
    const frame = page?.frame?.tree.get(frameId)
    if (!page || !frame || !this.questions.downloads.take(page, frame)) return undefined
    return this.#originIn(page)
  }

  #originIn(page: NativePage): DownloadOrigin {
    // The session is looked up when the download is announced, not when its origin is found.
    return { page, announce: (download) => this.from(page.partition).announce(download) }
  }

  /**
   * The entry is in the map as soon as this returns, so a caller can start the download afterwards
   * without missing it. The target's id serves as the key because `#originOf` meets it as the id
   * of the frame. The promise never rejects and stays open when no download begins.
   */
  #whenDownloading(session: NativeSession, { targetId }: HiddenFrame, request?: DownloadRequest): Promise<void> {
    return new Promise((begun) => this.#own.set(targetId, { session, request, begun }))
  }

  get #openHost(): HostDocument | undefined {
    return this.#windows.all.find((window) => window.host && !window.host.isClosed)?.host
  }

  /** Hidden frames live in any window; a session may be asked before there is one. */
  async #host(): Promise<HostDocument> {
    // Looks up to 800 times, 25 ms apart. Only the pauses are counted, so the real wait can be
    // somewhat longer than the 20 seconds.
    for (let waited = 0; waited < WINDOW_TIMEOUT_MS; waited += WINDOW_PAUSE_MS) {
      if (this.#openHost) return this.#openHost
      await new Promise((resolve) => setTimeout(resolve, WINDOW_PAUSE_MS))
    }
    throw new Error("There is no window to reach the session through")
  }
}
