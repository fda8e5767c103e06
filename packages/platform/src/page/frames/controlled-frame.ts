import { randomUUID } from "node:crypto"
import { type DevTools, DevToolsError, type DevToolsSession } from "../../devtools.ts"
import type { HostDocument } from "../../host/host-document.ts"
import type { FrameFunctionName, HostArgs, HostResult } from "../../host/host-functions.ts"
import { callOf } from "../../script-call.ts"
import { unlessGone } from "../../unless-gone.ts"
import { LAYOUT_SCRIPT } from "../scripts/document-scripts.ts"
import type { PageScript } from "../scripts/page-scripts.ts"
import type { BlankDocuments } from "./blank-documents.ts"
import { FrameTree } from "./frame-tree.ts"
import type { PageTargets } from "./page-targets.ts"

/** Scripts of others may run at once in a top document that is blank, which none is meant for; not in one at a site. */
export type PrepareTarget = (session: DevToolsSession, partition: string, isTop: boolean, isAtSite: boolean) => void

export interface FrameSurroundings {
  readonly devtools: DevTools
  /** Before that, the interface would have to fetch its files again. */
  readonly whenFirstLoaded: () => Promise<void>
  readonly targets: PageTargets
  readonly blanks: BlankDocuments
  readonly scripts: ReadonlyArray<PageScript>
  readonly prepareTarget: PrepareTarget
  /** Of the page that has this target. */
  readonly partitionOf: (targetId: string) => string | undefined
}

/** Requests for it never leave Chromium. */
export const DENIED_URL = "https://none.invalid/"

/** On a crowded machine a frame that is given up and made anew only crowds it more. */
const PATIENCE = { timeout: 60_000 }

type OwnArgs<Name extends FrameFunctionName> = Omit<HostArgs<`pages.${Name}`>, "frame">
type Call<Name extends FrameFunctionName> =
  object extends OwnArgs<Name> ? [name: Name, args?: OwnArgs<Name>] : [name: Name, args: OwnArgs<Name>]

/** The element in a window's host document that shows a page, and the page's target. It is blank and prepared at first. */
export class ControlledFrame {
  readonly name: string
  readonly host: HostDocument
  readonly targetId: string
  readonly session: DevToolsSession
  readonly tree: FrameTree

  constructor(name: string, host: HostDocument, tree: FrameTree) {
    this.name = name
    this.host = host
    this.targetId = tree.main.id
    this.session = tree.main.session
    this.tree = tree
  }

  /** A page comes sooner when it is known where it will go. */
  static async create(
    host: HostDocument,
    partition: string,
    around: FrameSurroundings,
    destination?: string,
  ): Promise<ControlledFrame> {
    const name = randomUUID()
    const { start, blank } = around.blanks.beginningFor(name, partition, destination)
    try {
      const created = host.call("pages.create", { frame: name, partition, blank: start }, PATIENCE)
      const target = around.targets.find(blank, created)
      const [frame] = await Promise.all([
        target.then((id) => ControlledFrame.#prepare(name, host, id, partition, around, { blank, shown: created })),
        Promise.all([created, around.whenFirstLoaded()]).then(() =>
          host.call("pages.hearRequests", { frame: name }, PATIENCE),
        ),
      ])
      return frame
    } catch (cause) {
      if (!host.isClosed) host.tell("pages.abandon", { frame: name })
      throw cause
    }
  }

  /** Takes longer to make, and then loads its first page in a process that runs already. */
  static async createWarm(host: HostDocument, partition: string, around: FrameSurroundings): Promise<ControlledFrame> {
    const name = randomUUID()
    let targetId: string | undefined
    let stop: (() => void) | undefined
    around.targets.watchWindows()
    try {
      await host.call("pages.createOpener", { frame: name, partition }, PATIENCE)
      // Chromium doesn't always announce the address of a frame that has loaded only once.
      const { targetInfos } = await around.devtools.browser.send("Target.getTargets", { filter: [{ type: "webview" }] })
      const opener = targetInfos.find(({ url }) => url.endsWith(`?${name}`))?.targetId
      stop = around.targets.on("popup", (popup) => {
        if (popup.openerId !== opener) return
        targetId = popup.targetId
        around.targets.release(popup.session)
      })
      await host.call("pages.createWarm", { frame: name, deniedUrl: DENIED_URL }, PATIENCE)
      if (targetId === undefined) throw new Error("The frame has no target")
      const frame = await ControlledFrame.#prepare(name, host, targetId, partition, around)
      await frame.session.send("Runtime.evaluate", { expression: callOf(LAYOUT_SCRIPT, "layOut") })
      return frame
    } catch (cause) {
      if (!host.isClosed) host.tell("pages.abandon", { frame: name })
      throw cause
    } finally {
      stop?.()
    }
  }

  static async #prepare(
    name: string,
    host: HostDocument,
    targetId: string,
    partition: string,
    { devtools, scripts, targets, prepareTarget }: FrameSurroundings,
    options: { readonly blank?: string; readonly shown?: Promise<void> } = {},
  ): Promise<ControlledFrame> {
    const session = await devtools.attach(targetId)
    const tree = new FrameTree(devtools, session, targetId, scripts, {
      ...options,
      prepareTarget: (target, isTop) => prepareTarget(target, partition, isTop, options.blank !== undefined),
    })
    targets.watchWindows()
    // Chromium keeps what it was told meanwhile for a next process, which nothing would bring.
    const crashed = new Promise<never>((_, reject) =>
      session.on("Inspector.targetCrashed", () =>
        reject(new DevToolsError("Target.attachToTarget", "Crashed", "The frame crashed while it was made")),
      ),
    )
    // Tells also of a crash before.
    void unlessGone(session.send("Inspector.enable"))
    await Promise.race([tree.prepared.then(() => tree.blankHeard), crashed])
    return new ControlledFrame(name, host, tree)
  }

  get isGone(): boolean {
    return this.session.isClosed
  }

  /** Runs one of the host document's page functions on this frame. */
  call<Name extends FrameFunctionName>(...[name, args]: Call<Name>): Promise<HostResult<`pages.${Name}`>> {
    return this.host.call(`pages.${name}`, { frame: this.name, ...args } as HostArgs<`pages.${Name}`>)
  }

  focus(): void {
    this.host.giveKeyboard({ frame: this.name })
  }

  tell<Name extends FrameFunctionName>(...[name, args]: Call<Name>): void {
    if (!this.host.isClosed) this.host.tell(`pages.${name}`, { frame: this.name, ...args } as HostArgs<`pages.${Name}`>)
  }
}
