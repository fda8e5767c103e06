import { setTimeout } from "node:timers/promises"
import type { Chromium } from "../../chromium/chromium.ts"
import type { ControlledFrame } from "../../page/frames/controlled-frame.ts"
import type { PageFrame } from "../../page/frames/frame-tree.ts"
import type { NativePage } from "../../page/page.ts"
import type { Pages } from "../../page/pages.ts"
import { runInFrame } from "../../page/scripts/frame-scripts.ts"
import { DRIVER_WORLD, withValues } from "../../page/scripts/page-scripts.ts"
import type { Wish } from "../../shared/notice.ts"
import { unlessGone } from "../../unless-gone.ts"
import { askerOf, originOf, type Permissions } from "../askers.ts"
import { GRANTED_SCRIPT } from "../document-scripts.ts"
import type { NativeSession } from "../session.ts"
import { NoticeBoard, type Sender } from "./board.ts"
import { NotifyingWorkers } from "./workers.ts"

const permission = "notifications"
const ACTED_WITHIN_MS = 500
const ICON_WITHIN_MS = 2_000
const MAX_ICON_BYTES = 1_000_000
const MAX_WISH = 2_000_000
/** How long what the user did lets a site act upon it. */
export const GESTURE_MS = 5_000

const fetchIcon = async (session: NativeSession, forPage: string, url: string): Promise<string | undefined> => {
  if (url.startsWith("data:image/")) return url
  const options = { forPage, cached: true, maxBytes: MAX_ICON_BYTES, signal: AbortSignal.timeout(ICON_WITHIN_MS) }
  const answer = await session.fetch(url, options).catch(() => undefined)
  if (!answer?.ok) return undefined
  return `data:${answer.headers.get("content-type")};base64,${Buffer.from(await answer.bytes()).toString("base64")}`
}

const siteOf = ({ partition, url }: NativePage): string => `${partition} ${originOf(url)}`

/**
 * Chromium could only allow a site in all partitions at once, so it is never told and refuses every site. Those that
 * the user allows notify through us, for as long as one of their pages is open.
 */
export class NotificationGrants {
  readonly #pages: Pages
  readonly #permissions: Permissions
  readonly #sessionOf: (page: NativePage) => NativeSession
  /** The script that tells a frame's next documents which sites may. */
  readonly #foretold = new WeakMap<ControlledFrame, Promise<{ identifier: string } | undefined>>()
  /** When a notification was clicked, by its site. */
  readonly #clicks = new Map<string, number>()
  #board!: NoticeBoard
  #workers!: NotifyingWorkers

  constructor(
    chromium: Chromium,
    pages: Pages,
    permissions: Permissions,
    sessionOf: (page: NativePage) => NativeSession,
  ) {
    this.#pages = pages
    this.#permissions = permissions
    this.#sessionOf = sessionOf
    const holds = (page: NativePage, url: string) => this.#holds(page, url)
    chromium.whenStarted((devtools) => {
      this.#board = new NoticeBoard(devtools, chromium.profileFolder)
      this.#workers = new NotifyingWorkers(devtools, pages, holds)
    })
    pages.on("framed", ({ page, frame }) => {
      this.#foretell(page, frame)
      frame.tree.prepareWorker = (worker, url) => this.#workers.prepare(worker, url, page)
      frame.tree.on("message", ({ channel, payload, frame }) => {
        if (channel === "notificationWish") void unlessGone(this.#hear(page, frame, String(payload)))
      })
    })
  }

  /** What a document is told that only looks. */
  async check(page: NativePage, frame: PageFrame): Promise<NotificationPermission> {
    const { url } = askerOf(page, frame)
    if (originOf(url) !== originOf(page.url)) return "denied"
    return this.#holds(page, url) ? this.#grant(page) : "default"
  }

  async request(page: NativePage, frame: PageFrame): Promise<NotificationPermission> {
    const asker = askerOf(page, frame)
    if (originOf(asker.url) !== originOf(page.url)) return "denied"
    return (await this.#permissions.ask({ ...asker, permission })) ? this.#grant(page) : "denied"
  }

  /** Whether a notification of the page's site was just clicked. Each click brings one page forward. */
  takeClick(page: NativePage): boolean {
    const site = siteOf(page)
    const clickedAt = this.#clicks.get(site) ?? Number.NEGATIVE_INFINITY
    this.#clicks.delete(site)
    return performance.now() - clickedAt < GESTURE_MS
  }

  /** The answers of a partition have changed: its open documents hear what holds now. */
  review(partition: string): void {
    for (const page of this.#pages.all.filter((page) => page.partition === partition)) {
      if (page.frame) this.#foretell(page, page.frame)
      for (const frame of page.frames) void this.check(page, frame).then((answer) => this.#tell(page, frame, answer))
    }
  }

  #holds(page: NativePage, url: string): boolean {
    return this.#permissions.holds({ page, permission, url })
  }

  #tell(page: NativePage, frame: PageFrame, answer: NotificationPermission): void {
    page.frame?.tree.send(frame, "answer", { id: permission, answer })
  }

  async #grant(page: NativePage): Promise<"granted"> {
    const origin = originOf(page.url)
    await this.#workers.serve(origin)
    // The main frame speaks for all, whichever of them asked.
    if (page.frame && originOf(page.url) === origin) this.#tell(page, page.frame.tree.main, "granted")
    return "granted"
  }

  #foretell(page: NativePage, frame: ControlledFrame): void {
    const { session } = frame
    void this.#foretold
      .get(frame)
      ?.then((script) => script && unlessGone(session.send("Page.removeScriptToEvaluateOnNewDocument", script)))
    this.#foretold.delete(frame)
    const origins = this.#sessionOf(page).handlers.notifyingOrigins?.() ?? []
    if (origins.length === 0) return
    for (const origin of origins) void this.#workers.serve(origin)
    const script = { source: withValues({ ORIGINS: origins }, GRANTED_SCRIPT), worldName: DRIVER_WORLD }
    this.#foretold.set(frame, unlessGone(session.send("Page.addScriptToEvaluateOnNewDocument", script)))
  }

  async #hear(page: NativePage, frame: PageFrame, wish: string): Promise<void> {
    if (frame.parentId !== undefined || wish.length > MAX_WISH || !this.#holds(page, frame.url)) return
    const wished = JSON.parse(wish) as Wish
    if (wished.wish !== "open" && wished.wish !== "forward")
      return this.#board.grant(this.#senderOf(page, originOf(frame.url)), wished)
    if (!this.takeClick(page)) return
    this.#pages.windowOf(page)?.show()
    if (wished.wish === "forward") page.tell({ _tag: "Summoned" })
    else await this.#pages.popups.openLink(page, frame, wished.url, "new_foreground_tab")
  }

  /** It counts as something that the user did in the site's pages. */
  async #noteClick(pages: ReadonlyArray<NativePage>): Promise<void> {
    for (const page of pages) this.#clicks.set(siteOf(page), performance.now())
    const act = async ({ frame }: NativePage) => frame && unlessGone(runInFrame(frame.tree.main, "1", true))
    await Promise.race([Promise.all(pages.map(act)), setTimeout(ACTED_WITHIN_MS)])
  }

  #senderOf(page: NativePage, origin: string): Sender {
    const { partition } = page
    const session = this.#sessionOf(page)
    const speaks = (other: NativePage) =>
      other.partition === partition &&
      originOf(other.url) === origin &&
      other.frame?.session.isCrashed === false &&
      this.#holds(other, origin)
    let told: Promise<unknown> = Promise.resolve()
    return {
      partition,
      origin,
      fetchIcon: (url) => fetchIcon(session, origin, url),
      block: () => session.handlers.blockNotifications?.(origin),
      tell: (news) => {
        // A desktop closes what was clicked at once, and a page hears no click on a closed notification.
        told = told.then(async () => {
          const speakers = this.#pages.all.filter(speaks)
          if (news.news === "click") await this.#noteClick(speakers)
          const tree = speakers[0]?.frame?.tree
          tree?.send(tree.main, "notificationNews", news)
        })
      },
    }
  }
}
