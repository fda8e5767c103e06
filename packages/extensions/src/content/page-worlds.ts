/*
 * Ties the script worlds of extensions to the documents that frames show. A navigation first ends
 * worlds whose documents are gone, then opens those that the new document needs and runs its later
 * scripts; scripts for a document's start are put on the target beforehand through `prepare` and
 * `refresh`. Calls from a world come back through a binding, are matched to it by session and
 * context, and get their answer as a message run in that same world. The set of present worlds
 * links these steps: a binding call from a context that isn't in it is dropped.
 */
import { randomUUID } from "node:crypto"
import {
  AS_VALUE,
  type ControlledFrame,
  type DevToolsSession,
  driverWorld,
  enterWorld,
  type FrameWorld,
  mainWorld,
  type NativePage,
  type PageFrame,
  removeFrame,
  resultOf,
  runOn,
  unlessGone,
} from "@ferrune/platform"
import { callOf } from "@ferrune/platform/script-call"
import { ownGlobalText } from "@ferrune/platform/shared/own-global.ts"
import { CONTENT_SCRIPT, FRAMED_SCRIPT } from "../extension/context-scripts.ts"
import { FILE_ADDRESS } from "../extension/file-address.ts"
import { literal } from "../extension/hub.ts"
import { GESTURE_MS, type LoadedExtension } from "../extension/loaded-extension.ts"
import { CONTENT_BINDING, type ContentSetup } from "../shared/content-setup.ts"
import { isSite } from "../shared/match-pattern.ts"
import type { CallAnswer, Sent, SentEvent } from "../shared/sent.ts"
import { Addresses } from "./addresses.ts"
import { connectableScripts, isConnectable } from "./connectable-pages.ts"
import { ContentScripts } from "./content-scripts.ts"
import { EARLY_SCRIPT } from "./document-scripts.ts"
import { addressOf, earlyScriptOf } from "./early-script.ts"
import { type EarlyScript, EarlyScripts, installsFor } from "./early-scripts.ts"
import type { PageScript } from "./page-script.ts"
import { beforeFunction } from "./script-text.ts"
import { addressOfMaker } from "./shown-address.ts"
import { type Asker, hasMessaging, refusalOf, userWorldOf, type World, worldOf } from "./world.ts"

/**
 * Does what a call asks for. A rejection is fine: its message becomes the error that the caller in
 * the page gets.
 */
type AnswerContent = (world: World, name: string, args: ReadonlyArray<unknown>) => Promise<unknown>

interface PageWorldsOptions {
  /**
   * Asked anew at each use, so the list may change between two documents.
   */
  readonly extensions: () => ReadonlyArray<LoadedExtension>
  readonly answer: AnswerContent
  readonly isPrivate: boolean
  /**
   * The start of the addresses of the extension's own files. It has to end with a slash, as an own
   * page's origin plus a slash is compared with it.
   */
  readonly filesOf: (extension: LoadedExtension) => string
}

/**
 * Ids have to rise within a world: `hearLast` takes one at or below the last it heard as dealt
 * with.
 */
type Call = readonly [id: number, name: string, args: ReadonlyArray<unknown>]
type Received = { readonly value?: unknown } | undefined

/**
 * For so long after its end a world is still found by its secret.
 */
const LAST_WORDS_MS = 5_000

/** What asks for the page would get the next one. */
const IS_LAST_WORD = /^(storage\.run|runtime\.sendMessage|console\.log)$/

/** Tells in an extension's world for which document its early scripts ran. */
const BEGUN = "globalThis.ferruneBegun"

/**
 * Undefined for the page's world and the extension's alike, so whoever has to tell these two apart
 * looks for `Main` first.
 */
const userOf = ({ world }: PageScript): string | undefined => (typeof world === "object" ? world.user : undefined)

/**
 * Two loaded objects with the same id count as two versions, whatever their manifests say.
 */
const isOtherVersion = (world: World, extension: LoadedExtension): boolean =>
  world.extension.id === extension.id && world.extension !== extension

/** Runs a script that shares its names with the others there. No other document gets to see it. */
const runWhole = ({ session, globalObject: objectId }: FrameWorld, text: string): Promise<unknown> =>
  unlessGone(
    session.send("Runtime.callFunctionOn", { objectId, functionDeclaration: beforeFunction(text) }, { timeout: 0 }),
  )

/** The plain value of an expression in that one document. */
export const valueOn = async (world: FrameWorld, expression: string): Promise<unknown> =>
  resultOf(await runOn(world, `return (${expression})`, AS_VALUE, 0)).value

/** As Chromium sees it. Neither the page's scripts nor the extension's can change what ours read. */
const ask = async (frame: PageFrame, expression: string): Promise<unknown> =>
  valueOn(await driverWorld(frame), expression)

export const originIn = (frame: PageFrame): Promise<unknown> => unlessGone(ask(frame, "origin"))

/**
 * Rejects when the document goes meanwhile, which is the caller's to handle, as `isByUser` does
 * for `isActivated`.
 */
export const hasFocus = (frame: PageFrame): Promise<unknown> => ask(frame, "document.hasFocus()")

export const isActivated = (frame: PageFrame): Promise<unknown> => ask(frame, "navigator.userActivation.isActive")

/** Takes the keyboard out of the frames in a document. */
export const takeKeyboardBack = (frame: PageFrame): Promise<unknown> =>
  ask(frame, "void (document.activeElement?.blur(), focus())")

/** What extensions do within the pages of one partition. */
export class PageWorlds {
  readonly #options: PageWorldsOptions
  /**
   * Weak, and by loaded object rather than id: another version starts with its own scripts, and
   * nothing here keeps the old one in memory.
   */
  readonly #scripts = new WeakMap<LoadedExtension, ContentScripts>()
  /**
   * Has the text for the extension's own world only. That for a world of the user depends on the
   * user world as well, and is made each time.
   */
  readonly #bootstraps = new WeakMap<LoadedExtension, string>()
  /**
   * Messages to a world pass through its `forPage`, calls heard from one through its
   * `forExtension`.
   */
  readonly addresses: Addresses
  /** Runs when documents are gone that extensions were in. */
  onLeave: () => void = () => {}
  readonly #early = new EarlyScripts()
  /** By the document that they are in. */
  readonly #worlds = new WeakMap<object, Map<string, Promise<World | undefined>>>()
  /**
   * `#open` adds a world before it opens the script there, and `#end` takes it out.
   */
  readonly #here = new Set<World>()
  /** Those whose documents have just gone. */
  readonly #left = new Set<World>()
  /** The same way, what should have run before the document did. */
  readonly #late = new WeakMap<object, Promise<void>>()
  readonly #frameIds = new WeakMap<PageFrame, number>()
  /**
   * One counter for the frames of all pages here, so two frames in different pages don't share a
   * number.
   */
  #lastFrameId = 0

  constructor(options: PageWorldsOptions) {
    this.#options = options
    this.addresses = new Addresses(options.filesOf)
  }

  /**
   * The main frame is 0. Others get 1, 2 and so on when first asked about, and keep that as they
   * navigate, since the key is the frame and not its document.
   */
  frameIdOf(page: NativePage, frame: PageFrame): number {
    if (frame === page.frame?.tree.main) return 0
    const id = this.#frameIds.get(frame) ?? ++this.#lastFrameId
    this.#frameIds.set(frame, id)
    return id
  }

  /** Those of an extension in a page, or everywhere. */
  of(extension: LoadedExtension, page?: NativePage): ReadonlyArray<World> {
    // Worlds for scripts of the user are left out. `isHere` also drops those whose document has
    // gone before an event ended them.
    return [...this.#here].filter(
      (world) =>
        world.extension === extension &&
        world.user === undefined &&
        (page === undefined || world.page === page) &&
        world.isHere(),
    )
  }

  /** Whether the user has just clicked or typed where the call comes from, or what the extension heard of before. */
  async isByUser({ extension, content }: Asker): Promise<boolean> {
    // A world starts with a claim at negative infinity, so one that never claimed a gesture isn't
    // asked for that reason.
    const since = performance.now() - GESTURE_MS
    const places = [...this.#here].filter(
      (world) => world === content || (world.extension === extension && world.claimedAt > since),
    )
    const asked = places.map(({ frame }) => unlessGone(isActivated(frame)))
    return (await Promise.all(asked)).includes(true)
  }

  /**
   * A removed frame loses its worlds at once; one that navigates loses them at the start of
   * `#arrive`.
   */
  watch(page: NativePage, { tree }: ControlledFrame): void {
    tree.on("navigated", ({ frame }) => void this.#arrive(page, frame))
    // The promise is stored right away, not its result: `#arrive` waits for it, so that scripts
    // for the document's start come before the later ones.
    tree.on("unprepared", (frame) => void this.#late.set(frame.document, this.#runEarlyNow(page, frame)))
    tree.on("removed", (frame) => this.#leave(frame))
  }

  /** A target of a page, before it loads anything. */
  prepare(session: DevToolsSession, isTop: boolean, isAtSite: boolean): void {
    this.#early.prepare(session, isTop, isAtSite)
    session.on("Runtime.bindingCalled", (call) => this.#hear(session, call))
  }

  /** The extension has other scripts than before, or is gone. */
  async refresh(extension: LoadedExtension): Promise<void> {
    // One that is no longer listed gets an empty list under its id in place of its scripts.
    const isHere = this.#options.extensions().includes(extension)
    const scripts = isHere ? this.scriptsOf(extension) : undefined
    await this.#early.set(extension.nativeId, scripts ? await this.#earlyOf(extension, scripts, scripts.all) : [])
  }

  /** Its pages leave those that frame them, and what its scripts were connected to is gone. */
  end({ id }: LoadedExtension): void {
    // Goes by id, so pages of an earlier version are removed too. Scripts in web pages stay where
    // they are.
    for (const { extension, isOwnPage, page, frame } of this.#here)
      if (isOwnPage && extension.id === id && page.frame) void removeFrame(page.frame.tree, frame)
    this.onLeave()
  }

  /**
   * A style is early whatever `runAt` says. A script with CSS and `document_idle` is therefore
   * handled twice: here, and for its sources again in `#runLate`.
   */
  async #earlyOf(
    extension: LoadedExtension,
    scripts: ContentScripts,
    from: ReadonlyArray<PageScript>,
  ): Promise<ReadonlyArray<EarlyScript>> {
    const early = from.filter(({ runAt, css }) => runAt === "document_start" || css.length > 0)
    const made = early.map((script) =>
      this.#earlyScript(extension, scripts, script).catch((cause: unknown) => {
        // One that can't be read becomes an empty list, which `flat` drops, so the rest are still
        // installed.
        console.warn(`A content script of ${extension.name} can't be read`, cause)
        return []
      }),
    )
    const all = [...(await Promise.all(made)).flat(), ...connectableScripts(extension, this.#bootstrap(extension))]
    // Goes first, so it is set before the scripts after it run. It holds the document and not just
    // a flag, because a window can outlive its first, blank document, and `#runEarlyNow` has to
    // tell the two apart.
    const mark = { worldName: worldOf(extension), condition: null, parts: [`${BEGUN} = document`] }
    return all.length === 0 ? [] : [mark, ...all]
  }

  async #earlyScript(extension: LoadedExtension, scripts: ContentScripts, script: PageScript) {
    const css = this.addresses.styleForPage(extension, await scripts.read(script.css))
    // A script for the page's own world has no user, and so comes with the bootstrap of the
    // extension's world.
    return earlyScriptOf({ extension, scripts, script, css, bootstrap: this.#bootstrap(extension, userOf(script)) })
  }

  /** For a document that was there before its target had the scripts. */
  async #runEarlyNow(page: NativePage, frame: PageFrame): Promise<void> {
    const { url } = frame
    if (!isSite(url)) return
    const isTop = frame === page.frame?.tree.main
    const runIn = async (worldName: string, code: string) => {
      const { result } = await runOn(await enterWorld(frame, worldName), code, AS_VALUE, 0)
      return result.value
    }
    // Runs all that one extension has for one world, as the target would have done by itself.
    const run = async (owner: string, worldName: string, scripts: ReadonlyArray<EarlyScript>) => {
      const installs = installsFor(
        owner,
        worldName,
        scripts.map(({ condition, parts }) => ({ worldName, condition, parts })),
      )
      // The semicolon has a line of its own, so a source that ends in a line comment or without a
      // semicolon doesn't spoil the next.
      await runIn(worldName, installs.map(({ source }) => source).join("\n;\n"))
      // The page has had its turn: it only gets what our world finds to be meant for it.
      for (const { condition, inPage } of scripts) {
        if (inPage === undefined || condition === null) continue
        // Fetched before the question: if the frame navigates meanwhile, this is still the old
        // document's global object, and the text can't end up in the next document.
        const own = await mainWorld(frame)
        const isMeant = await runIn(worldName, `return ${callOf(EARLY_SCRIPT, "isMeantHere", condition)}`)
        // The function around it keeps the names it declares out of the page's globals.
        if (isMeant) await runWhole(own, `(() => {\n${inPage}\n})()`)
      }
    }
    await this.#forEach(async (extension, scripts) => {
      const meant = scripts.matching(url).filter(({ scope }) => isTop || scope.allFrames)
      const early = await this.#earlyOf(extension, scripts, meant)
      if (early.length === 0) return
      // Only a clear `false` goes on. With `true` the target's own scripts have run already, and
      // with nothing the document is gone.
      const hasBegun = await unlessGone(runIn(worldOf(extension), `return ${BEGUN} === document`))
      if (hasBegun !== false) return
      // The mark is first in the list, so the extension's own world is the first group and is
      // marked before other worlds get their scripts.
      for (const [worldName, inWorld] of Map.groupBy(early, (script) => script.worldName))
        await unlessGone(run(extension.nativeId, worldName, inWorld))
    })
  }

  /** One that fails keeps no other from running. */
  async #forEach(run: (extension: LoadedExtension, scripts: ContentScripts) => Promise<void>): Promise<void> {
    const runOne = async (extension: LoadedExtension) => {
      try {
        await run(extension, this.scriptsOf(extension))
      } catch (cause) {
        console.warn(`The content scripts of ${extension.name} did not run`, cause)
      }
    }
    // Extensions run side by side; only within one does the order count.
    await Promise.all(this.#options.extensions().map(runOne))
  }

  /** The extension's part in the frame's present document, made when there is none. */
  async enter(
    extension: LoadedExtension,
    page: NativePage,
    frame: PageFrame,
    user?: string,
  ): Promise<World | undefined> {
    // Nothing is awaited before the promise is stored, so two callers at the same moment share one
    // world instead of opening it twice. What it settles to stays for the document: an own page
    // that `#open` turned down isn't tried again.
    const { document } = frame
    const worlds = this.#worlds.get(document) ?? new Map<string, Promise<World | undefined>>()
    this.#worlds.set(document, worlds)
    const name = user === undefined ? worldOf(extension) : userWorldOf(extension, user)
    const world = worlds.get(name) ?? unlessGone(this.#open(extension, page, frame, user))
    worlds.set(name, world)
    return world
  }

  /** Gives the expression's value, which has to be plain. */
  run({ scripts }: World, expression: string): Promise<unknown> {
    return valueOn(scripts, expression)
  }

  /**
   * Takes statements with a `return`, where `run` takes a single expression.
   */
  async #call({ scripts }: World, code: string): Promise<unknown> {
    return resultOf(await runOn(scripts, code, AS_VALUE, 0)).value
  }

  /** A style that an earlier version of the extension added is the same one. */
  async style(world: World, css: string, isShown: boolean): Promise<void> {
    const style = (one: World, isThere: boolean) =>
      this.run(one, `ferruneContent.style(${JSON.stringify(css)}, ${isThere})`)
    // Only in the same frame, and only while that document is there.
    const isBefore = (one: World) => one.frame === world.frame && one.isHere() && isOtherVersion(one, world.extension)
    // Also when the style is to go, since the earlier version may be the one that added it.
    await Promise.all([...this.#here].filter(isBefore).map((one) => style(one, false)))
    await style(world, isShown)
  }

  /** The extension's pages in frames of web pages hear what its own contexts do. */
  tell(extension: LoadedExtension, events: ReadonlyArray<SentEvent>): void {
    for (const world of this.#here) {
      if (!world.isOwnPage || world.extension !== extension || !world.isHere()) continue
      // Each page gets only the events it listens to, and no message at all when none is left.
      const heard = events.filter(({ name }) => world.listened.has(name))
      if (heard.length > 0) void this.send(world, { _tag: "Events", events: heard })
    }
  }

  /** Nothing when no script listens there. */
  async send(world: World, message: Sent): Promise<Received> {
    return (await unlessGone(this.#tell(world, message))) as Received
  }

  /**
   * Rejects when the document has gone, so both callers wrap it in `unlessGone`.
   */
  #tell(world: World, message: Sent | CallAnswer): Promise<unknown> {
    return this.run(world, `ferruneContent.receive(${this.addresses.forPage(world.extension, literal(message))})`)
  }

  /**
   * Made on first use and then shared, so all callers see the same scripts of an extension.
   */
  scriptsOf(extension: LoadedExtension): ContentScripts {
    const scripts = this.#scripts.get(extension) ?? new ContentScripts(extension)
    this.#scripts.set(extension, scripts)
    return scripts
  }

  /**
   * Comes with the document of an extension's page in a frame, where `#open` then finds
   * `ferruneContent` in place.
   */
  embeddedScript(extension: LoadedExtension): string {
    return this.#textFor(extension, true)
  }

  /**
   * The text is the same for every document, so the extension's own is built once.
   */
  #bootstrap(extension: LoadedExtension, user?: string): string {
    if (user !== undefined) return this.#textForUser(extension, user)
    const text = this.#bootstraps.get(extension) ?? this.#textFor(extension, false)
    this.#bootstraps.set(extension, text)
    return text
  }

  #textFor(extension: LoadedExtension, isOwnPage: boolean): string {
    const { nativeId: id, id: storeId, translatedManifest: manifest, locale, messages } = extension
    const setup: ContentSetup = {
      id,
      storeId,
      files: this.#options.filesOf(extension),
      manifest,
      locale,
      messages: JSON.stringify(messages),
      isPrivate: this.#options.isPrivate,
    }
    // The braces keep `SETUP` from becoming a global name, which would clash when the text runs
    // there again.
    return `{ const SETUP = ${literal(setup)}; ${isOwnPage ? FRAMED_SCRIPT : CONTENT_SCRIPT} }`
  }

  /**
   * Such a world learns little of the extension: three fields of its manifest, no messages and no
   * address of its files. Whether it may send messages is settled here and once more in `#open`,
   * as `isMute`.
   */
  #textForUser(extension: LoadedExtension, user: string): string {
    const { nativeId: id, id: storeId, locale, manifest } = extension
    const { manifest_version, name, version } = manifest
    const plain = { manifest: { manifest_version, name, version }, messages: "{}", files: "" }
    const setup: ContentSetup = {
      ...plain,
      id,
      storeId,
      locale,
      isPrivate: this.#options.isPrivate,
      forUser: { messaging: hasMessaging(extension, user) },
    }
    return `{ const SETUP = ${literal(setup)}; ${CONTENT_SCRIPT} }`
  }

  async #open(
    extension: LoadedExtension,
    page: NativePage,
    frame: PageFrame,
    user?: string,
  ): Promise<World | undefined> {
    const { document } = frame
    const files = this.#options.filesOf(extension)
    // A world of the user is never taken for the extension's own page, even at such an address.
    const isOwnPage = user === undefined && frame.url.startsWith(files)
    const name = user === undefined ? worldOf(extension) : userWorldOf(extension, user)
    // An extension's page has its script in its main world; in web pages a named world keeps it
    // apart from the page's scripts.
    const [scripts, origin] = await Promise.all([
      isOwnPage ? mainWorld(frame) : enterWorld(frame, name),
      ask(frame, "origin"),
    ])
    // A sandboxed page does what strangers tell it, and has nothing of the extension's.
    if (isOwnPage && `${origin}/` !== files) return undefined
    // No page can make a world that has a name. The extension's own page has none, and is heard only while it is there.
    const place = isOwnPage ? { executionContextId: scripts.contextId } : { executionContextName: name }
    // Has to come before `open`, as the script there can only call through this binding.
    await scripts.session.send("Runtime.addBinding", { name: CONTENT_BINDING, ...place })
    const world = {
      extension,
      page,
      frame,
      document,
      scripts,
      origin: String(origin),
      user,
      isMute: user !== undefined && !hasMessaging(extension, user),
      isOwnPage,
      listened: new Set<string>(),
      claimedAt: Number.NEGATIVE_INFINITY,
      isReplaced: false,
      secret: randomUUID(),
      lastCall: 0,
      lastWords: new Set<number>(),
      // Uses the document from the closure and not `this`, as `#hear` takes the function out of
      // its object and calls it alone.
      isHere: () => document.isHere,
    }
    // The other version's scripts can't be taken out of a document, so their world stays in the
    // set and is only marked.
    for (const one of this.#here) if (one.frame === frame && isOtherVersion(one, extension)) one.isReplaced = true
    // Before `open` is called, because the script may call at once, and `#hear` drops calls from a
    // world it doesn't find.
    this.#here.add(world)
    // A UUID has only hex digits and hyphens, so it needs no escaping between the quotes.
    const open = `open("${world.secret}")`
    // An early script may have brought `ferruneContent` along. The long bootstrap is only sent
    // when this answers `false`.
    const isOpen = await this.#call(
      world,
      `const content = ${ownGlobalText("ferruneContent")}; content?.${open}; return content !== undefined`,
    )
    if (!isOpen) await this.#call(world, `${this.#bootstrap(extension, user)} ferruneContent.${open}`)
    return world
  }

  async #arrive(page: NativePage, frame: PageFrame): Promise<void> {
    const { document, url } = frame
    // Also of pages that closed while their worlds were made: those would be kept for good.
    for (const world of this.#here) if (!world.isHere() || world.page.isDestroyed) this.#end(world)
    this.onLeave()
    if (FILE_ADDRESS.test(url)) {
      // Its own script comes with the document.
      await document.parsed
      // Found by address, since the frame itself doesn't say which extension it belongs to.
      const own = this.#options.extensions().find((extension) => url.startsWith(this.#options.filesOf(extension)))
      if (own && document.isHere) await this.enter(own, page, frame)
      // Asked after `enter`, as the extension can go while that runs. A frame left with nobody
      // behind it is removed.
      const isLeft = own === undefined || own.isGone
      if (isLeft && document.isHere && page.frame) await removeFrame(page.frame.tree, frame)
      return
    }
    const address = page.frame ? await addressOfMaker(page.frame.tree, frame, originIn) : url
    if (!isSite(address) || !document.isHere) return
    // False when the address is not the frame's own, as for a blank document. Scripts whose
    // `blank` is `None` are then left out, even if the address matches.
    const isPlain = address === url
    const isTop = frame === page.frame?.tree.main
    await this.#forEach(async (extension, scripts) => {
      const own = scripts
        .matching(address)
        .filter(({ scope }) => (isTop || scope.allFrames) && (isPlain || scope.blank !== "None"))
      // A set, so that several scripts for one world open it once. Two for the extension's world,
      // one for the page's and one for user `a` give `undefined` and `a`; the page's own world
      // needs no opening.
      const users = new Set(own.flatMap((script) => (script.world === "Main" ? [] : [userOf(script)])))
      // A page that may connect to the extension needs its world even when no script matches.
      if (isConnectable(extension, url)) users.add(undefined)
      await Promise.all([...users].map((user) => this.enter(extension, page, frame, user)))
      // Those for `document_start` have run by now, and one with only CSS has nothing left to run.
      const late = own.filter(({ runAt, sources }) => runAt !== "document_start" && sources.length > 0)
      if (late.length === 0) return
      await document.parsed
      // Usually nothing is there. Where early scripts had to be made up for, the later ones wait
      // for them.
      await this.#late.get(document)
      // One after another, as a script may use names from the one before. Each run takes time, so
      // document and extension are looked at again every time.
      for (const one of late)
        if (document.isHere && !extension.isGone) await this.#runLate(extension, scripts, page, frame, one)
    })
  }

  async #runLate(
    extension: LoadedExtension,
    scripts: ContentScripts,
    page: NativePage,
    frame: PageFrame,
    script: PageScript,
  ): Promise<void> {
    try {
      // The frame may show another document once the text is there.
      const isMain = script.world === "Main"
      // Either this or the world below is set, and both are had before the sources are read.
      const own = isMain ? await unlessGone(mainWorld(frame)) : undefined
      const world = isMain ? undefined : await this.enter(extension, page, frame, userOf(script))
      const place = own ?? world?.scripts
      if (place === undefined) return
      const texts = await scripts.readEach(script.sources)
      // A script goes no further when this answers no. For the page's own world nothing is asked,
      // as `world` is undefined there.
      if (world && !(await this.run(world, `ferruneContent.begin(${literal(script.id)})`))) return
      // One that fails keeps the next from nothing.
      await Promise.all(texts.map((text) => runWhole(place, `${text}\n${addressOf(extension, script)}`)))
    } catch (cause) {
      console.warn(`A content script of ${extension.name} did not run`, cause)
    }
  }

  #leave(frame: PageFrame): void {
    for (const world of this.#here) if (world.frame === frame) this.#end(world)
    this.onLeave()
  }

  /**
   * Callers loop over the same set, which is fine: a JavaScript set can lose the entry being
   * visited. `unref` keeps the timer from holding the process open.
   */
  #end(world: World): void {
    this.#here.delete(world)
    this.#left.add(world)
    setTimeout(() => this.#left.delete(world), LAST_WORDS_MS).unref()
  }

  /** What an extension's part in a page says as that goes. Pages can send anything there, but know none of the secrets. */
  hearLast(body: string): void {
    // Also looks among the present ones, as the last words may arrive before the event that ends
    // the world.
    const world = [...this.#here, ...this.#left].find(({ secret }) => body.startsWith(secret))
    if (world === undefined) return
    const text = body.slice(world.secret.length)
    const call = JSON.parse(this.addresses.forExtension(world.extension, text)) as Call
    // With 7 as the last call heard, 7 is dropped here and 8 goes on, if it is one of the few
    // kinds allowed.
    if (call[0] <= world.lastCall || !IS_LAST_WORD.test(call[1])) return
    // The binding may still deliver the same call; `#hear` then finds its id here and doesn't
    // answer twice.
    world.lastWords.add(call[0])
    void this.#answer(world, call)
  }

  #hear(session: PageFrame["session"], call: { name: string; payload: string; executionContextId: number }): void {
    if (call.name !== CONTENT_BINDING) return
    // A context id only counts within its session, so both have to match.
    const world = [...this.#here].find(
      ({ scripts, isHere }) => scripts.session === session && scripts.contextId === call.executionContextId && isHere(),
    )
    if (world === undefined) return
    const calls: ReadonlyArray<Call> = JSON.parse(this.addresses.forExtension(world.extension, call.payload))
    for (const one of calls) {
      // Set for skipped calls too, so `hearLast` won't take them up again.
      world.lastCall = one[0]
      if (!world.lastWords.has(one[0])) void this.#answer(world, one)
    }
  }

  async #answer(world: World, [id, name, args]: Call): Promise<void> {
    const refusal = refusalOf(world, name)
    // A refusal takes the path of a failed call, so the script gets its text as an ordinary error.
    const asked = refusal ? Promise.reject(new Error(refusal)) : this.#options.answer(world, name, args)
    const answer = await asked.then(
      (value) => ({ value }),
      (cause: unknown) => ({ error: cause instanceof Error ? cause.message : String(cause) }),
    )
    // Carries the call's id, as calls aren't answered in turn and a later one may be done first.
    await unlessGone(this.#tell(world, { _tag: "Answer", call: id, ...answer }))
  }
}
