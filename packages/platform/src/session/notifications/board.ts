import { HelperExtension, helper } from "../../chromium/helper-extension.ts"
import type { DevTools, DevToolsSession } from "../../devtools.ts"
import type { News, Notice, Outcome, Wish } from "../../shared/notice.ts"
import { foreignPictures } from "../../window/foreign-pictures.ts"

/** One origin in one partition. */
export interface Sender {
  readonly partition: string
  readonly origin: string
  /** As a data address; nothing when it can't be had. */
  readonly fetchIcon: (url: string) => Promise<string | undefined>
  readonly tell: (news: News) => unknown
  /** Its user wants to hear no more of it. */
  readonly block: () => unknown
}

interface Shown {
  readonly sender: Sender
  readonly notice: Notice
  readonly speaker: HelperExtension
}

const BINDING = "ferruneNotice"
const MOST_PER_SENDER = 20
const MAX_TEXT = 1_000
const NO_ICON = "data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7"

const isSame = (one: Sender, other: Sender): boolean => one.partition === other.partition && one.origin === other.origin
const textOf = (value: unknown): string => String(value ?? "").slice(0, MAX_TEXT)

const lookOf = (sender: Sender, { title, options }: Notice) => ({
  type: "basic",
  title: textOf(title),
  message: textOf(options.body),
  contextMessage: sender.origin.replace(/^https:\/\//, ""),
  silent: options.silent === true,
  requireInteraction: options.requireInteraction === true,
  buttons: (options.actions ?? []).slice(0, 2).map(({ title }) => ({ title: textOf(title) })),
})

/**
 * The extensions that show notifications. Where Chromium draws these, each has a menu that blocks its extension for good. So no two
 * sites share one while they are on the screen, and a blocked one speaks for nobody any more.
 */
const speakers = new Set([helper])
let added = 0

/** The notifications that are on the screen, each under its site's name. */
export class NoticeBoard {
  readonly #devtools: DevTools
  readonly #profileFolder: string
  readonly #shown = new Map<string, Shown>()
  readonly #heard = new WeakSet<DevToolsSession>()

  constructor(devtools: DevTools, profileFolder: string) {
    this.#devtools = devtools
    this.#profileFolder = profileFolder
  }

  /** Every open page of a site passes the same wish on. */
  async grant(sender: Sender, wished: Wish): Promise<void> {
    const own = [...this.#shown.values()].filter((shown) => isSame(shown.sender, sender)).map(({ notice }) => notice)
    if (wished.wish === "show" && !this.#shown.has(wished.notice.id)) await this.#show(sender, wished.notice, own)
    if (wished.wish === "close" && own.some(({ id }) => id === wished.id)) await this.#close(wished.id)
    if (wished.wish === "list")
      sender.tell({ news: "list", id: wished.id, notices: own.filter(({ scope }) => scope === wished.scope) })
  }

  async #show(sender: Sender, notice: Notice, own: ReadonlyArray<Notice>): Promise<void> {
    const { id, options } = notice
    const look = lookOf(sender, notice)
    const sameTag = own.find((other) => options.tag && other.options.tag === options.tag)
    const displaced = sameTag ?? (own.length >= MOST_PER_SENDER ? own[0] : undefined)
    const speaker = this.#speakerFor(sender)
    this.#shown.set(id, { sender, notice, speaker })
    if (displaced) await this.#close(displaced.id)
    const icon =
      options.icon && this.#shown.has(id) ? await this.#drawn(await sender.fetchIcon(options.icon)) : undefined
    const create = (iconUrl: string) => this.#shown.has(id) && this.#call(speaker, "create", id, { ...look, iconUrl })
    // A picture that can't be read fails the whole notification.
    if ((icon && (await create(icon))) || (await create(NO_ICON))) this.#report(id, "show")
  }

  #speakerFor(sender: Sender): HelperExtension {
    const others = [...this.#shown.values()].filter((shown) => !isSame(shown.sender, sender))
    const free = speakers.values().find((speaker) => others.every((other) => other.speaker !== speaker))
    if (free) return free
    const speaker = new HelperExtension("helper", [])
    speaker.place(this.#profileFolder, `notices-${++added}`)
    speakers.add(speaker)
    return speaker
  }

  /** The helper extension hears keys, and would hear none while it draws what costs much. */
  async #drawn(icon: string | undefined): Promise<string | undefined> {
    return icon && (await foreignPictures(this.#devtools).draw(icon))?.bitmaps[0]
  }

  async #close(id: string): Promise<void> {
    // A service worker hears only of what the user closes.
    const shown = this.#shown.get(id)
    if (shown?.notice.scope === undefined) this.#report(id, "close")
    this.#shown.delete(id)
    if (shown) await this.#call(shown.speaker, "clear", id)
  }

  #report(id: string, news: Outcome, button = -1): void {
    const shown = this.#shown.get(id)
    if (news === "close") this.#shown.delete(id)
    shown?.sender.tell({ news, notice: shown.notice, action: shown.notice.options.actions?.[button]?.action ?? "" })
  }

  async #call(speaker: HelperExtension, method: "create" | "clear", ...args: ReadonlyArray<unknown>): Promise<boolean> {
    const page = await speaker.page(this.#devtools)
    if (!this.#heard.has(page)) this.#listen(speaker, page)
    const expression = `chrome.notifications.${method}(...${JSON.stringify(args)})`
    const { exceptionDetails } = await page.send("Runtime.evaluate", { expression, awaitPromise: true })
    return exceptionDetails === undefined
  }

  #block(speaker: HelperExtension): void {
    speakers.delete(speaker)
    const blocked = this.#shown.values().find((shown) => shown.speaker === speaker)
    blocked?.sender.block()
  }

  #listen(speaker: HelperExtension, page: DevToolsSession): void {
    this.#heard.add(page)
    page.on("Runtime.bindingCalled", ({ name, payload }) => {
      if (name !== BINDING) return
      const [id, news, button] = JSON.parse(payload) as [string, Outcome | "denied", number]
      if (news === "denied") this.#block(speaker)
      else this.#report(id, news, button)
    })
    page.send("Runtime.addBinding", { name: BINDING }).catch((cause) => console.error("Clicks go unheard", cause))
  }
}
