import { randomBytes } from "node:crypto"
import { isDeepStrictEqual } from "node:util"
import type { Manifest } from "../shared/manifest.ts"
import { isSite, matchesPattern, withoutPath } from "../shared/match-pattern.ts"
import type { Sent, SentEvent } from "../shared/sent.ts"
import { shownText } from "../shared/shown-text.ts"
import { ActionState } from "./action-state.ts"
import { FILE_ADDRESS } from "./file-address.ts"
import type { Hub } from "./hub.ts"
import type { KeptState } from "./kept-state.ts"
import { localesFor, localized, manifestName, parseMessages } from "./manifest/display-name.ts"
import { idOfKey } from "./manifest/identity.ts"
import { readMessagesIn } from "./manifest/messages.ts"
import { nativeRights } from "./manifest/native-manifest.ts"
import { OwnWindows } from "./own-windows.ts"

interface ExtensionPlace {
  /** The id that the store and the user know. */
  readonly id: string
  /** The id of this partition's copy in Chromium. */
  readonly nativeId: string
  readonly key: string
  /** What Chromium loads. */
  readonly copy: string
  /** The extension's own files, as they came. */
  readonly folder: string
  readonly manifest: Manifest
  readonly locale: string
}

const FIRST_RUN_MS = 60_000
/** As long as Chromium takes a click in a page for the cause of what follows. */
export const GESTURE_MS = 5_000
const WAKES_WITHIN_MS = 10_000

/** Files and documents without an address have none, though all of them say the same of it. */
const siteOf = (url: string): string | undefined => (isSite(url) ? URL.parse(url)?.origin : undefined)

/** Older manifests name hosts among their permissions. */
export const isHost = (permission: string): boolean => permission === "<all_urls>" || permission.includes("://")

/** An extension that runs in one partition. */
export class LoadedExtension {
  readonly id: string
  readonly nativeId: string
  /** What gives the copy its id. */
  readonly key: string
  readonly copy: string
  readonly folder: string
  readonly manifest: Manifest
  readonly locale: string
  readonly name: string
  readonly version: string
  readonly kept: KeptState
  readonly action: ActionState
  readonly windows = new OwnWindows()
  /** Stands for it where web pages load its files. New each time, so that no page finds out by guessing who is installed. */
  readonly alias = idOfKey(randomBytes(32))
  /** The events that any of its contexts has listened to. */
  readonly listened = new Set<string>()
  /** Pages that the user called it on, with the origin that they showed. */
  readonly #called = new Map<number, string>()
  /** The page that it brought to the user by itself, until they press something there. */
  broughtForward: number | undefined
  #isGone = false
  /** Hears when these are others. */
  onCalled: () => void = () => {}
  /** Hears all events that its contexts are told of. */
  onTold: (events: ReadonlyArray<SentEvent>) => void = () => {}
  /** When it last heard of what the user did. */
  #calledAt = Number.NEGATIVE_INFINITY
  readonly #loaded = Promise.withResolvers<void>()
  readonly #firstRun = Promise.withResolvers<void>()
  readonly #hub: Hub
  #told: ReturnType<typeof nativeRights> | undefined

  constructor({ id, nativeId, key, copy, folder, manifest, locale }: ExtensionPlace, kept: KeptState, hub: Hub) {
    this.id = id
    this.nativeId = nativeId
    this.key = key
    this.copy = copy
    this.folder = folder
    this.manifest = manifest
    this.locale = locale
    this.name = manifestName(manifest, locale, readMessagesIn(this.folder)) ?? id
    this.version = manifest.version
    this.kept = kept
    this.action = new ActionState(
      shownText(this.text(manifest.action?.default_title ?? "")) || this.name,
      manifest.action,
    )
    this.#hub = hub
    if (manifest.background?.service_worker === undefined) this.#firstRun.resolve()
  }

  get origin(): string {
    return `chrome-extension://${this.nativeId}`
  }

  /** A text of the manifest in the user's language. */
  text(text: string): string {
    return localized(text, this.manifest.default_locale, this.locale, readMessagesIn(this.folder))
  }

  /** The manifest as the extension itself reads it: in the user's language. */
  get translatedManifest(): Manifest {
    const { manifest, locale } = this
    if (manifest.default_locale === undefined) return manifest
    const translate = (_: string, value: unknown) =>
      typeof value === "string" ? value.replace(/__MSG_[\w@]+__/g, (name) => this.text(name)) : value
    return { ...JSON.parse(JSON.stringify(manifest), translate), current_locale: locale.replace("-", "_") }
  }

  /** All its translated texts, the user's language first. */
  get messages(): object {
    const read = readMessagesIn(this.folder)
    const locales = localesFor(this.locale, this.manifest.default_locale).toReversed()
    return Object.assign({}, ...locales.map((name) => parseMessages(read(name))))
  }

  /** It was removed. Whatever is still under way for it may do nothing more. */
  end(): void {
    this.#isGone = true
    this.#called.clear()
  }

  get isGone(): boolean {
    return this.#isGone
  }

  has(permission: string): boolean {
    if (this.#isGone) return false
    return (this.manifest.permissions ?? []).includes(permission) || this.kept.values.granted.includes(permission)
  }

  get #allowed(): ReadonlyArray<string> {
    return [...new Set([...(this.manifest.permissions ?? []), ...this.kept.values.granted])]
  }

  /** By their names, without the sites. */
  get permissions(): ReadonlyArray<string> {
    return this.#allowed.filter((permission) => !isHost(permission))
  }

  /** The sites that it may always reach. */
  get hosts(): ReadonlyArray<string> {
    return [...new Set([...(this.manifest.host_permissions ?? []), ...this.#allowed.filter(isHost)].map(withoutPath))]
  }

  /** Where it may add something to pages. */
  get visited(): ReadonlyArray<string> {
    if (this.#isGone) return []
    if (this.has("activeTab")) return ["<all_urls>"]
    return [...this.hosts, ...(this.manifest.content_scripts ?? []).flatMap(({ matches = [] }) => matches)]
  }

  /** Whether its page or file has that address, also where a web page shows it. */
  owns(url: string): boolean {
    const ownIds = [this.id, this.nativeId]
    return (
      ownIds.some((id) => url.startsWith(`chrome-extension://${id}/`)) || FILE_ADDRESS.exec(url)?.[1] === this.alias
    )
  }

  /** Sites alone, and neither files nor what the browser or another extension shows under a reserved host. */
  reaches(url: string): boolean {
    if (this.#isGone) return false
    if (url.startsWith(`${this.origin}/`)) return true
    return isSite(url) && this.hosts.some((one) => matchesPattern(one, url))
  }

  /** With `activeTab`, the user's call opens a page to it until that page shows another site. */
  call(page: number, url: string): void {
    const origin = siteOf(url)
    if (origin === undefined || !this.has("activeTab")) return
    this.#called.set(page, origin)
    this.onCalled()
  }

  get called(): ReadonlyArray<readonly [page: number, origin: string]> {
    return [...this.#called]
  }

  #uncall(page: number): void {
    if (this.#called.delete(page)) this.onCalled()
  }

  isCalledOn(page: number, url: string): boolean {
    return this.#called.has(page) && this.#called.get(page) === siteOf(url)
  }

  reachesPage(page: number, url: string): boolean {
    return this.reaches(url) || this.isCalledOn(page, url)
  }

  /** With all that the page frames, where others may have signed the user in. */
  mayPicture(page: number, url: string): boolean {
    return this.isCalledOn(page, url) || (this.hosts.includes("<all_urls>") && this.reaches(url))
  }

  /** The page shows a new document. */
  leftPage(page: number, url: string): void {
    if (this.#called.get(page) !== siteOf(url)) this.#uncall(page)
    this.action.forget(page)
  }

  forgetPage(page: number): void {
    this.#uncall(page)
    this.action.forget(page)
  }

  /** Chromium is told of its rights. */
  starts(): void {
    this.#told = nativeRights(this)
  }

  /** Chromium knows what it may do now. */
  get isTold(): boolean {
    return isDeepStrictEqual(this.#told, nativeRights(this))
  }

  /** Whether Chromium itself lets it reach a site that it may reach. */
  reachesNatively(url: string): boolean {
    return this.#told?.host_permissions.some((pattern) => matchesPattern(pattern, url)) === true
  }

  /** Settles once Chromium has it, or has refused it. */
  get whenLoaded(): Promise<void> {
    return this.#loaded.promise
  }

  /** Chromium starts its worker, which may hang. */
  loaded(): void {
    this.#loaded.resolve()
    setTimeout(this.#firstRun.resolve, FIRST_RUN_MS).unref()
  }

  /** Nothing needs to wait for it any longer. */
  refused(): void {
    this.#told = undefined
    this.#loaded.resolve()
    this.#firstRun.resolve()
  }

  /** A worker tells as it goes, and of nothing more once it can be spoken to. */
  listen(events: ReadonlyArray<string>): void {
    if (events.length === 0) this.#firstRun.resolve()
    for (const event of events) this.listened.add(event)
  }

  /** Whether any of its contexts listens. */
  async hears(event: string): Promise<boolean> {
    await this.#firstRun.promise
    return this.listened.has(event)
  }

  /** Settles once it has heard, or is known not to listen. */
  async untilTold(name: string, ...args: ReadonlyArray<unknown>): Promise<void> {
    if (!(await this.hears(name))) return
    const answer = await this.send({ _tag: "Events", events: [{ name, args }], isAwaited: true })
    if (answer === undefined) throw new Error(`${this.name} did not hear ${name}`)
  }

  /** Wakes it only when it has ever listened. */
  tell(event: string, ...args: ReadonlyArray<unknown>): void {
    void this.#tell(event, args)
  }

  async #tell(name: string, args: ReadonlyArray<unknown>): Promise<void> {
    const events = [{ name, args }]
    this.onTold(events)
    const isHeard = await this.hears(name)
    if (isHeard) await this.send({ _tag: "Events", events }).catch(() => {})
  }

  /** Where the extension is known to listen. */
  tellAll(events: ReadonlyArray<SentEvent>): void {
    this.onTold(events)
    this.send({ _tag: "Events", events }).catch(() => {})
  }

  /** The user clicked or pressed something of the extension's, and what it does then is in answer to that. */
  tellOfUser(event: string, ...args: ReadonlyArray<unknown>): void {
    const began = performance.now()
    this.#calledAt = began
    // Its worker may take long to wake, and could answer whenever it likes.
    void this.#tell(event, args).then(() => {
      this.#calledAt = Math.max(this.#calledAt, Math.min(performance.now(), began + WAKES_WITHIN_MS))
    })
  }

  /** It hears from a document of its own of what the user did there, by the word of Chromium. */
  actForUser(): void {
    this.#calledAt = Math.max(this.#calledAt, performance.now())
  }

  get answersUser(): boolean {
    return performance.now() < this.#calledAt + GESTURE_MS
  }

  /** What lies in an area of its storage, all of it when no keys are given. Nothing when only its worker can tell. */
  stored(area: string, keys?: ReadonlyArray<string>): Promise<Readonly<Record<string, unknown>> | undefined> {
    return this.#hub.stored.read(this.nativeId, area, keys)
  }

  /** What a worker is sent before it has run for the first time, Chromium never delivers. */
  async send(message: Sent): Promise<{ readonly value: unknown } | undefined> {
    await this.#firstRun.promise
    return this.#hub.send(this.nativeId, message)
  }
}
