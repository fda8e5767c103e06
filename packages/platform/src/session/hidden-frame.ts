import { randomUUID } from "node:crypto"
import { setTimeout as wait } from "node:timers/promises"
import type { DevTools, DevToolsSession } from "../devtools.ts"
import type { HostDocument } from "../host/host-document.ts"
import type { TimedKinds } from "../shared/host-requests.ts"

/** Answered by the application, in every partition. */
export const STRANGER_URL = `https://${randomUUID()}.invalid/`

const STANDS_WITHIN_MS = 10_000
const PAUSE_MS = 10

interface Asked {
  readonly frame: string
  readonly id: number
  readonly permission?: string
}

/** A blank frame of a partition that no view shows. The partition's cookies, storage and requests are had through it. */
export class HiddenFrame {
  readonly targetId: string
  readonly session: DevToolsSession
  readonly #host: HostDocument
  readonly #name: string
  readonly #stopAnswering: () => void
  #standing: Promise<unknown> | undefined

  private constructor(host: HostDocument, name: string, targetId: string, session: DevToolsSession) {
    this.#host = host
    this.#name = name
    this.targetId = targetId
    this.session = session
    // Nothing but a download that we started ourselves can ask here, and the user can't sign in to it.
    const answer = ({ frame, id, permission }: Asked) => {
      if (frame === name)
        host.tell("pages.answer", { id, answer: permission === undefined ? undefined : permission === "download" })
    }
    const stops = [host.on("pages.permission", answer), host.on("pages.signIn", answer)]
    this.#stopAnswering = () => stops.forEach((stop) => stop())
  }

  static async open(devtools: DevTools, host: HostDocument, partition: string): Promise<HiddenFrame> {
    const name = randomUUID()
    await host.call("pages.create", { frame: name, partition })
    await host.call("pages.hearRequests", { frame: name })
    const { targetInfos } = await devtools.browser.send("Target.getTargets", { filter: [{ type: "webview" }] })
    const target = targetInfos.find(({ url }) => url.endsWith(`#${name}`))
    if (target === undefined) throw new Error("A hidden frame did not open")
    return new HiddenFrame(host, name, target.targetId, await devtools.attach(target.targetId))
  }

  get isGone(): boolean {
    return this.session.isClosed
  }

  /** Stands at a site of the internet that no other has to do with. A blank document may reach this machine. */
  async asStranger(): Promise<this> {
    this.#standing ??= this.#leaveBlank()
    await this.#standing
    return this
  }

  async #leaveBlank(): Promise<void> {
    await this.session.send("Page.navigate", { url: STRANGER_URL })
    // The answer comes before the frame has left its blank document.
    for (let waited = 0; waited < STANDS_WITHIN_MS; waited += PAUSE_MS) {
      const { frameTree } = await this.session.send("Page.getFrameTree")
      if (frameTree.frame.url === STRANGER_URL) return
      await wait(PAUSE_MS)
    }
    throw new Error("A hidden frame stays blank")
  }

  clear(partition: string, kinds: TimedKinds, since: number): Promise<void> {
    return this.#host.call("sessions.clear", { partition, kinds, since })
  }

  close(): void {
    this.#stopAnswering()
    if (!this.#host.isClosed) this.#host.tell("pages.remove", { frame: this.#name })
  }
}
