import { helper } from "../../chromium/helper-extension.ts"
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
}

interface Shown {
  readonly sender: Sender
  readonly notice: Notice
}

const BINDING = "ferruneNotice"
const MOST_PER_SENDER = 20
const MAX_TEXT = 1_000
const NO_ICON = "data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7"

const isSame = (one: Sender, other: Sender): boolean => one.partition === other.partition && one.origin === other.origin
const textOf = (value: unknown): string => String(value ?? "").slice(0, MAX_TEXT)

const lookOf = ({ sender, notice: { title, options } }: Shown) => ({
  type: "basic",
  title: textOf(title),
  message: textOf(options.body),
  contextMessage: sender.origin.replace(/^https:\/\//, ""),
  silent: options.silent === true,
  requireInteraction: options.requireInteraction === true,
  buttons: (options.actions ?? []).slice(0, 2).map(({ title }) => ({ title: textOf(title) })),
})

/** The notifications that are on the screen. The helper extension shows them, each under its site's name. */
export class NoticeBoard {
  readonly #devtools: DevTools
  readonly #hearSilence: (isSilenced: boolean) => void
  readonly #shown = new Map<string, Shown>()
  readonly #heard = new WeakSet<DevToolsSession>()

  constructor(devtools: DevTools, hearSilence: (isSilenced: boolean) => void) {
    this.#devtools = devtools
    this.#hearSilence = hearSilence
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
    const look = lookOf({ sender, notice })
    const sameTag = own.find((other) => options.tag && other.options.tag === options.tag)
    const displaced = sameTag ?? (own.length >= MOST_PER_SENDER ? own[0] : undefined)
    this.#shown.set(id, { sender, notice })
    if (displaced) await this.#close(displaced.id)
    const icon =
      options.icon && this.#shown.has(id) ? await this.#drawn(await sender.fetchIcon(options.icon)) : undefined
    const create = (iconUrl: string) => this.#shown.has(id) && this.#call("create", id, { ...look, iconUrl })
    // A picture that can't be read fails the whole notification.
    if ((icon && (await create(icon))) || (await create(NO_ICON))) this.#report(id, "show")
  }

  /** The helper extension hears keys, and would hear none while it draws what costs much. */
  async #drawn(icon: string | undefined): Promise<string | undefined> {
    return icon && (await foreignPictures(this.#devtools).draw(icon))?.bitmaps[0]
  }

  async #close(id: string): Promise<void> {
    // A service worker hears only of what the user closes.
    if (this.#shown.get(id)?.notice.scope === undefined) this.#report(id, "close")
    this.#shown.delete(id)
    await this.#call("clear", id)
  }

  #report(id: string, news: Outcome, button = -1): void {
    const shown = this.#shown.get(id)
    if (news === "close") this.#shown.delete(id)
    shown?.sender.tell({ news, notice: shown.notice, action: shown.notice.options.actions?.[button]?.action ?? "" })
  }

  async #call(method: "create" | "clear", ...args: ReadonlyArray<unknown>): Promise<boolean> {
    const page = await helper.page(this.#devtools)
    if (!this.#heard.has(page)) this.#listen(page)
    const expression = `chrome.notifications.${method}(...${JSON.stringify(args)})`
    const { exceptionDetails } = await page.send("Runtime.evaluate", { expression, awaitPromise: true })
    return exceptionDetails === undefined
  }

  #listen(page: DevToolsSession): void {
    this.#heard.add(page)
    page.on("Runtime.bindingCalled", ({ name, payload }) => {
      if (name !== BINDING) return
      const [id, news, button] = JSON.parse(payload) as [string, Outcome | "granted" | "denied", number]
      if (news === "granted" || news === "denied") this.#hearSilence(news === "denied")
      else this.#report(id, news, button)
    })
    page.send("Runtime.addBinding", { name: BINDING }).catch((cause) => console.error("Clicks go unheard", cause))
  }
}
