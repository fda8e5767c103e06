import type { Chromium } from "../chromium/chromium.ts"
import { unlessGone } from "../page/answers.ts"
import type { PageFrame } from "../page/frame-tree.ts"
import type { NativePage } from "../page/page.ts"
import type { Pages } from "../page/pages.ts"
import { askerOf, originOf, type Permissions } from "./askers.ts"

const permission = "notifications"

/**
 * Chromium never asks about notifications of controlled frames, and has one answer per site for all partitions. That is yes
 * for as long as a page of the site is open that may notify; the documents of the others are told that they may not.
 */
export class NotificationGrants {
  readonly #chromium: Chromium
  readonly #pages: Pages
  readonly #permissions: Permissions
  /** Settles when Chromium knows. */
  readonly #granted = new Map<string, Promise<unknown>>()

  constructor(chromium: Chromium, pages: Pages, permissions: Permissions) {
    this.#chromium = chromium
    this.#pages = pages
    this.#permissions = permissions
    chromium.on("started", () => this.#granted.clear())
    // A document may look before it can have heard from us.
    pages.interception.add(async ({ frameId, url }) => {
      const page = pages.ofFrame(frameId)
      if (page?.frame?.targetId === frameId && this.#holds(page, url)) await this.#grant(url)
      return undefined
    })
    pages.on("framed", ({ frame }) => void frame.session.closed.then(() => this.#withdraw()))
  }

  /** What a document is told that only looks. */
  async check(page: NativePage, frame: PageFrame): Promise<NotificationPermission> {
    const { url } = askerOf(page, frame)
    if (frame.parentId === undefined) this.#withdraw()
    if (originOf(url) !== originOf(page.url)) return "denied"
    if (!this.#holds(page, url)) return "default"
    await this.#grant(url)
    return "granted"
  }

  async request(page: NativePage, frame: PageFrame): Promise<NotificationPermission> {
    const asker = askerOf(page, frame)
    if (originOf(asker.url) !== originOf(page.url)) return "denied"
    if (!(await this.#permissions.ask({ ...asker, permission }))) return "denied"
    await this.#grant(asker.url)
    return "granted"
  }

  /** The answers of a partition have changed: its open documents hear what holds now. */
  review(partition: string): void {
    for (const page of this.#pages.all.filter((page) => page.partition === partition))
      for (const frame of page.frames)
        void this.check(page, frame).then((answer) =>
          page.frame?.tree.send(frame, "answer", { id: permission, answer }),
        )
  }

  #holds(page: NativePage, url: string): boolean {
    return this.#permissions.holds({ page, permission, url })
  }

  #grant(url: string): Promise<unknown> {
    const origin = originOf(url)
    const granted = this.#granted.get(origin) ?? this.#set(origin, "granted")
    this.#granted.set(origin, granted)
    return granted
  }

  #withdraw(): void {
    for (const origin of this.#granted.keys()) {
      if (this.#pages.all.some((page) => originOf(page.url) === origin && this.#holds(page, page.url))) continue
      this.#granted.delete(origin)
      void this.#set(origin, "denied")
    }
  }

  #set(origin: string, setting: "granted" | "denied"): Promise<unknown> {
    const { browser } = this.#chromium.devtools
    return unlessGone(browser.send("Browser.setPermission", { permission: { name: permission }, setting, origin }))
  }
}
