import type { Protocol } from "devtools-protocol"
import { type DevTools, DevToolsError, type DevToolsSession } from "../../devtools.ts"
import { Emitter } from "../../emitter.ts"
import { ownGlobalText } from "../../shared/own-global.ts"
import type { FromPage, ToPage } from "../../shared/page-channels.ts"
import { unlessGone } from "../../unless-gone.ts"
import { DRIVER_WORLD, END_OTHERS, type PageScript } from "../scripts/page-scripts.ts"
import { FrameDocument } from "./frame-document.ts"
import { AS_VALUE, driverWorld, enterWorld, type FrameWorld, runOn } from "./frame-worlds.ts"

/** The frame is known for certain, the text is the page's. */
export type PageMessage = {
  readonly [Channel in keyof FromPage]: {
    readonly frame: PageFrame
    readonly channel: Channel
    readonly payload: FromPage[Channel]
  }
}[keyof FromPage]

/** A page without our scripts is of no use, however long they take. */
const PREPARES_WITHIN_MS = 60_000
/** A frame whose target went away either comes back to its parent's within this time or is gone. */
const RETURN_MS = 200
const PUSH_BINDING = "ferrunePush"
/** A document may be at work for any time before it answers, and has to be heard all the same. */
const PATIENTLY = 0

const addressOf = ({ url, urlFragment = "" }: Protocol.Page.Frame): string => url + urlFragment

export type DocumentInfo = Pick<Protocol.Page.Frame, "loaderId" | "unreachableUrl">

interface FrameTreeEvents {
  /** A frame shows a new document. */
  readonly navigated: { readonly frame: PageFrame; readonly info: DocumentInfo }
  /** The frame's new document came without the scripts that run before a document's own. */
  readonly unprepared: PageFrame
  /** A frame is on its way to another document, which may never come. */
  readonly leaving: { readonly frame: PageFrame; readonly url: string }
  readonly movedInPage: { readonly frame: PageFrame; readonly url: string }
  /** The document of that session is taking a frame out, which may last half a second longer in its own process. */
  readonly removing: { readonly frame: PageFrame; readonly session: DevToolsSession }
  readonly removed: PageFrame
  /** A frame from another site got a target of its own, in which nothing has run yet. */
  readonly target: DevToolsSession
  /** Something that our own scripts in a frame had to say. */
  readonly message: PageMessage
}

/** One frame of a page, for as long as it stands in the page. */
export class PageFrame {
  readonly id: string
  readonly parentId: string | undefined
  /** Where the frame's document is driven: cross-site frames have a target of their own. */
  session: DevToolsSession
  /** Whether that target shows this frame at its top. */
  isRoot: boolean
  /** The world of our own scripts in the document that is there now. */
  world: FrameWorld | undefined
  isRemoved = false
  /** Where it last wanted to go, wherever servers and service workers sent it on to. Nothing tells it of a frame's first document. */
  setOutFor: string | undefined
  /** The one that is there now. */
  document = new FrameDocument(this)

  constructor(id: string, parentId: string | undefined, session: DevToolsSession) {
    this.id = id
    this.parentId = parentId
    this.session = session
    this.isRoot = parentId === undefined
  }

  get url(): string {
    return this.document.url
  }

  set url(url: string) {
    this.document.moved(url)
  }
}

interface FrameTreeOptions {
  /** The address of a document that is none yet. */
  readonly blank?: string | undefined
  /** What our scripts say of the present document waits for this. */
  readonly shown?: Promise<void> | undefined
  /** Hears of each target of the page while whatever it is sent still comes before the next document. */
  readonly prepareTarget?: (session: DevToolsSession, isTop: boolean) => void
}

/** The frames of a page across all the processes that they live in. */
export class FrameTree extends Emitter<FrameTreeEvents> {
  readonly main: PageFrame
  /** A page that is about to load answers nothing before it has: then this settles late. */
  readonly prepared: Promise<void>
  /** Settles when the blank document tells of keys. On its way to the first page it can't be asked to any more. */
  blankHeard: Promise<unknown> | undefined
  /** Hears of a frame's worker that is about to run, which stays watched until the answer settles. */
  prepareWorker: ((worker: DevToolsSession, url: string) => Promise<unknown> | undefined) | undefined
  readonly #devtools: DevTools
  readonly #scripts: ReadonlyArray<PageScript>
  readonly #frames = new Map<string, PageFrame>()
  readonly #blank: string | undefined
  readonly #prepareTarget: FrameTreeOptions["prepareTarget"]
  #foretold: string | undefined
  readonly #retractions: Array<() => void> = []

  /**
   * From the next document on, the scripts run in each of the page's frames before anything of the page does.
   */
  constructor(
    devtools: DevTools,
    session: DevToolsSession,
    id: string,
    scripts: ReadonlyArray<PageScript>,
    { blank, shown, prepareTarget }: FrameTreeOptions = {},
  ) {
    super()
    this.#blank = blank
    this.#prepareTarget = prepareTarget
    this.#devtools = devtools
    this.#scripts = scripts
    this.main = new PageFrame(id, undefined, session)
    this.#frames.set(id, this.main)
    this.prepared = Promise.all([this.#prepare(session), shown]).then(() => this.#catchUp())
    this.prepared.catch(() => {})
  }

  get all(): ReadonlyArray<PageFrame> {
    return [...this.#frames.values()]
  }

  get(id: string): PageFrame | undefined {
    return this.#frames.get(id)
  }

  async #prepare(session: DevToolsSession): Promise<void> {
    this.#prepareTarget?.(session, session === this.main.session)
    session.on("Page.frameAttached", ({ frameId, parentFrameId }) => this.#attach(frameId, parentFrameId, session))
    session.on("Page.frameSubtreeWillBeDetached", ({ frameId }) => this.#expectRemoval(frameId, session))
    session.on("Page.frameDetached", ({ frameId, reason }) => reason === "remove" && this.#remove(frameId))
    session.on("Page.frameNavigated", ({ frame }) => addressOf(frame) !== this.#blank && this.#navigate(frame, session))
    // A frame whose request was blocked keeps its blank document, and nothing in there tells that no more comes.
    session.on("Page.frameStoppedLoading", ({ frameId }) => this.#frames.get(frameId)?.document.endParsing())
    session.on("Page.navigatedWithinDocument", ({ frameId, url }) => this.#moveInPage(frameId, url))
    session.on("Page.frameStartedNavigating", ({ frameId, url, navigationType }) => {
      if (/sameDocument/i.test(navigationType)) return
      const frame = this.#frames.get(frameId)
      if (frame) frame.setOutFor = url
      this.lead(frameId, url)
    })
    session.on("Page.documentOpened", ({ frame }) => {
      const opened = this.#frames.get(frame.id)
      if (opened) void this.#reopen(opened)
    })
    session.on(
      "Target.attachedToTarget",
      (event) => void (event.targetInfo.type === "iframe" ? this.#adopt(event) : this.#release(event)),
    )
    session.on("Runtime.bindingCalled", (call) => call.name === PUSH_BINDING && this.#hearPush(session, call))
    const install = this.#scripts.map(({ source, world }) =>
      session.send(
        "Page.addScriptToEvaluateOnNewDocument",
        { source, ...(world === "Isolated" ? { worldName: DRIVER_WORLD } : {}), runImmediately: true },
        { timeout: PREPARES_WITHIN_MS },
      ),
    )
    this.#foretellTo(session)
    await Promise.all([
      session.send("Page.enable", {}, { timeout: PREPARES_WITHIN_MS }),
      ...install,
      session.send(
        "Target.setAutoAttach",
        {
          autoAttach: true,
          waitForDebuggerOnStart: true,
          flatten: true,
          // Workers and worklets are held at their start too, also those that the filter leaves out.
          filter: [{ type: "iframe" }, { type: "worker" }, { type: "worklet" }],
        },
        { timeout: PREPARES_WITHIN_MS },
      ),
    ])
  }

  /** Runs after our other scripts in each document that comes from now on, until another one takes its place, or none. */
  foretell(script: string | undefined): void {
    if (script === this.#foretold) return
    this.#foretold = script
    for (const retract of this.#retractions.splice(0)) retract()
    for (const session of new Set(this.all.map((frame) => frame.session))) this.#foretellTo(session)
  }

  #foretellTo(session: DevToolsSession): void {
    if (this.#foretold === undefined) return
    const script = { source: this.#foretold, worldName: DRIVER_WORLD }
    const added = unlessGone(session.send("Page.addScriptToEvaluateOnNewDocument", script))
    this.#retractions.push(
      () =>
        void added.then(
          // One that was added while the document changed may be lost already.
          (known) => known && session.send("Page.removeScriptToEvaluateOnNewDocument", known).catch(() => {}),
        ),
    )
  }

  /** What loaded while the page was deaf. */
  async #catchUp(): Promise<void> {
    const { main } = this
    const { frameTree } = await main.session.send("Page.getFrameTree")
    const address = addressOf(frameTree.frame)
    const isMissed = main.url === "" && address !== this.#blank && !/^(about:blank|$)/.test(address)
    if (isMissed) this.#enterMissed(frameTree)
    else {
      const entered = this.#enter(main)
      this.blankHeard = unlessGone(entered)
      void this.#follow(main, entered)
    }
  }

  #enterMissed({ frame, childFrames = [] }: Protocol.Page.FrameTree): void {
    this.#navigate(frame, this.main.session)
    for (const child of childFrames) this.#enterMissed(child)
  }

  /** Tells of the main frame's present document as if it had just come. */
  retell(): void {
    const { main } = this
    main.url ||= "about:blank"
    this.emit("navigated", { frame: main, info: { loaderId: "" } })
    this.send(main, "retell")
  }

  /** A cross-site frame waits until it is prepared like the page itself. */
  async #adopt({ sessionId, targetInfo }: Protocol.Target.AttachedToTargetEvent): Promise<void> {
    const session = this.#devtools.session(sessionId)
    const { targetId, parentFrameId } = targetInfo
    const frame = this.#attach(targetId, parentFrameId ?? this.main.id, session)
    frame.session = session
    frame.isRoot = true
    void session.closed.then(() => setTimeout(() => frame.session === session && this.#remove(frame.id), RETURN_MS))
    this.emit("target", session)
    // One that another page led to a blank document shows that already, and nothing else tells of it.
    const isBlank = frame.url !== "" && targetInfo.url === "about:blank"
    if (isBlank) frame.url = targetInfo.url
    await unlessGone(this.#prepare(session))
    await unlessGone(session.send("Runtime.runIfWaitingForDebugger"))
    if (isBlank) this.#navigate({ id: targetId, url: targetInfo.url, loaderId: "" } as Protocol.Page.Frame, session)
    else void this.#follow(frame)
  }

  async #release({ sessionId, targetInfo }: Protocol.Target.AttachedToTargetEvent): Promise<void> {
    const worker = this.#devtools.session(sessionId)
    const prepared = targetInfo.type === "worker" ? this.prepareWorker?.(worker, targetInfo.url) : undefined
    await Promise.all([prepared, unlessGone(worker.send("Runtime.runIfWaitingForDebugger"))])
    await worker.detach()
  }

  /** The frame is on its way there, be it that a server sent it on. */
  lead(id: string, url: string): void {
    const frame = this.#frames.get(id)
    if (frame) this.emit("leaving", { frame, url })
  }

  #attach(id: string, parentId: string, session: DevToolsSession): PageFrame {
    const known = this.#frames.get(id)
    if (known) return known
    const frame = new PageFrame(id, parentId, session)
    this.#frames.set(id, frame)
    return frame
  }

  #expectRemoval(id: string, session: DevToolsSession): void {
    for (const child of this.all) if (child.parentId === id) this.#expectRemoval(child.id, session)
    const frame = this.#frames.get(id)
    if (frame) this.emit("removing", { frame, session })
  }

  #remove(id: string): void {
    const frame = this.#frames.get(id)
    if (frame === undefined || frame === this.main) return
    for (const child of this.all) if (child.parentId === id) this.#remove(child.id)
    this.#frames.delete(id)
    frame.isRemoved = true
    frame.document.endParsing()
    this.emit("removed", frame)
  }

  #navigate(info: Protocol.Page.Frame, session: DevToolsSession): void {
    const frame = info.id === this.main.id ? this.main : this.#attach(info.id, info.parentId ?? this.main.id, session)
    if (frame.session !== session) frame.isRoot = false
    frame.session = session
    frame.world = undefined
    frame.document.endParsing()
    frame.document = new FrameDocument(frame, info.unreachableUrl ?? addressOf(info))
    // A blank one is whole when it comes. What a page writes there later may never end.
    if (info.url === "about:blank") frame.document.endParsing()
    for (const child of this.all) if (child.parentId === frame.id) this.#remove(child.id)
    this.emit("navigated", { frame, info })
    void this.#follow(frame)
  }

  #moveInPage(id: string, url: string): void {
    const frame = this.#frames.get(id)
    if (frame === undefined) return
    frame.url = url
    this.emit("movedInPage", { frame, url })
  }

  /** Reaches the listeners of this channel in our scripts there. */
  send<Channel extends keyof ToPage>(
    frame: PageFrame,
    channel: Channel,
    ...[payload]: Parameters<ToPage[Channel]>
  ): void {
    void this.ask(frame, channel, payload)
  }

  /** What the channel's listener answers; nothing when the document is gone or too busy. */
  async ask<Channel extends keyof ToPage>(
    frame: PageFrame,
    channel: Channel,
    payload: Parameters<ToPage[Channel]>[0],
    timeout?: number,
  ): Promise<unknown> {
    // Without a pause where there is a world: what a program does next has to come after the word of it.
    const world = frame.world ?? (await unlessGone(driverWorld(frame, timeout)))
    if (world === undefined) return undefined
    // As a text within the text: in an object literal `__proto__` would be no key like others.
    const text = JSON.stringify(JSON.stringify([payload]))
    const code = `return ferrune.receive(${JSON.stringify(channel)}, JSON.parse(${text})[0] ?? undefined)`
    return (await unlessGone(runOn(world, code, {}, timeout)))?.result.value
  }

  async #enter(frame: PageFrame): Promise<FrameWorld> {
    // The document may have something to say before its world is known.
    const binding = { name: PUSH_BINDING, executionContextName: DRIVER_WORLD }
    void unlessGone(frame.session.send("Runtime.addBinding", binding))
    const world = await enterWorld(frame, DRIVER_WORLD, PATIENTLY)
    frame.world = world
    return world
  }

  /**
   * Scripts are lost when a document takes over the window of the blank one before it, or is opened anew by the page: their
   * world is still there, but they listen to a document that is gone.
   */
  async #renewScripts(world: FrameWorld, condition: string): Promise<boolean> {
    const { result } = await runOn(world, `return ${condition}`, AS_VALUE, PATIENTLY)
    if (!result.value) return false
    const own = this.#scripts.filter(({ world }) => world === "Isolated").map(({ source }) => source)
    await runOn(world, [END_OTHERS, ...own].join("\n"), AS_VALUE, PATIENTLY)
    return true
  }

  async #reopen(frame: PageFrame): Promise<void> {
    await unlessGone(this.#enter(frame).then((world) => this.#renewScripts(world, "true")))
    void this.#follow(frame)
  }

  #hearPush(
    session: DevToolsSession,
    { executionContextId, payload: text }: Protocol.Runtime.BindingCalledEvent,
  ): void {
    const { main } = this
    const frame =
      this.all.find((frame) => frame.session === session && frame.world?.contextId === executionContextId) ??
      (main.session === session && main.world === undefined ? main : undefined)
    const [channel, payload] = JSON.parse(text) as [string, unknown]
    if (frame) this.emit("message", { frame, channel, payload } as PageMessage)
  }

  /**
   * Fetches what our scripts in the frame's document have to say, again and again until the document is gone. The page
   * can't call this way by itself, and one that floods it only fills its own queue.
   */
  async #follow(frame: PageFrame, entered?: Promise<FrameWorld>): Promise<void> {
    if (this.#scripts.length === 0) return
    const { session } = frame
    try {
      const world = await (entered ?? this.#enter(frame))
      if (await this.#renewScripts(world, `${ownGlobalText("ferrune")}?.root !== document`))
        this.emit("unprepared", frame)
      while (frame.session === session) {
        const { result, exceptionDetails } = await runOn(world, "return ferrune.next()", AS_VALUE, PATIENTLY)
        const messages = result.value as ReadonlyArray<[string, unknown]> | null
        if (exceptionDetails || !messages) return
        for (const [channel, payload] of messages) this.emit("message", { frame, channel, payload } as PageMessage)
      }
    } catch (cause) {
      if (!(cause instanceof DevToolsError)) throw cause
    }
  }
}
