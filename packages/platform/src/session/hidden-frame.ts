import { randomUUID } from "node:crypto"
import type { DevToolsSession } from "../devtools.ts"
import type { HostDocument } from "../host/host-document.ts"
import type { Pages } from "../page/pages.ts"
import type { TimedKinds } from "../shared/host-requests.ts"

interface Asked {
  readonly frame: string
  readonly id: number
  readonly permission?: string
}

/** An empty frame of a partition that no view shows. The partition's cookies, storage and requests are had through it. */
export class HiddenFrame {
  readonly targetId: string
  readonly session: DevToolsSession
  readonly #host: HostDocument
  readonly #name: string
  readonly #stopAnswering: () => void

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

  /** Only a blank one may reach this machine. */
  static async open(
    { devtools, blanks }: Pages,
    host: HostDocument,
    partition: string,
    isBlank = false,
  ): Promise<HiddenFrame> {
    const name = randomUUID()
    const bare = `about:blank#${name}`
    const { start, blank } = isBlank ? { start: bare, blank: bare } : blanks.beginningFor(name, partition)
    await host.call("pages.create", { frame: name, partition, blank: start })
    await host.call("pages.hearRequests", { frame: name })
    const { targetInfos } = await devtools.browser.send("Target.getTargets", { filter: [{ type: "webview" }] })
    const target = targetInfos.find(({ url }) => url === blank)
    if (target === undefined) throw new Error("A hidden frame did not open")
    return new HiddenFrame(host, name, target.targetId, await devtools.attach(target.targetId))
  }

  get isGone(): boolean {
    return this.session.isClosed
  }

  clear(partition: string, kinds: TimedKinds, since: number): Promise<void> {
    return this.#host.call("sessions.clear", { partition, kinds, since })
  }

  close(): void {
    this.#stopAnswering()
    if (!this.#host.isClosed) this.#host.tell("pages.remove", { frame: this.#name })
  }
}
