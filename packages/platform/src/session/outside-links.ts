import { setTimeout as wait } from "node:timers/promises"
import type { DevToolsSession } from "../devtools.ts"
import type { FrameTree, PageFrame } from "../page/frames/frame-tree.ts"
import type { Redirect, RequestAnswer } from "../page/navigation/interception.ts"
import type { NativePage } from "../page/page.ts"
import type { Pages } from "../page/pages.ts"
import { leadsOutside } from "../shared/outside-address.ts"
import { type Asker, askerOf, isBlank, originOf, type Permissions } from "./askers.ts"

/** A page that may open applications could try in a loop. */
const REST_MS = 1_000

/** Every way in which a page can lead to another application. It stays where it is, and its session is asked. */
export class OutsideLinks {
  readonly #pages: Pages
  readonly #permissions: Permissions
  readonly #open: (url: string) => void
  readonly #leaving = new WeakSet<NativePage>()
  readonly #watched = new WeakSet<DevToolsSession>()

  constructor(pages: Pages, permissions: Permissions, open: (url: string) => void) {
    this.#pages = pages
    this.#permissions = permissions
    this.#open = open
    pages.openOutside = (asker, url) => void this.#leave(asker, url)
    pages.interception.onRedirect = (redirect) => this.#redirect(redirect)
    pages.on("framed", ({ page, frame: { tree } }) => {
      this.#watch(page, tree, tree.main)
      tree.on("navigated", ({ frame }) => this.#watch(page, tree, frame))
      tree.on("message", ({ frame, channel, payload }) => {
        if (channel === "external") void this.#leave(askerOf(page, frame), String(payload))
      })
    })
  }

  /** The ways out that documents don't notice themselves: new windows, and frames that have no document yet. */
  #watch(page: NativePage, tree: FrameTree, root: PageFrame): void {
    const { session } = root
    if (this.#watched.has(session)) return
    this.#watched.add(session)
    session.on("Page.windowOpen", ({ url, userGesture }) => userGesture && void this.#leave(askerOf(page, root), url))
    session.on("Page.frameRequestedNavigation", ({ frameId, disposition, url }) => {
      const frame = tree.get(frameId)
      if (frame && (isBlank(frame) || disposition !== "currentTab")) void this.#leave(askerOf(page, frame), url)
    })
  }

  #redirect({ frameId, from, to }: Redirect): RequestAnswer | undefined {
    const page = leadsOutside(to) ? this.#pages.ofFrame(frameId) : undefined
    const frame = page?.frame?.tree.get(frameId)
    if (!page || !frame) return undefined
    // Another site asks in its own name, from an empty document of its own.
    if (originOf(frame.url) !== originOf(from))
      return {
        _tag: "Fulfill",
        status: 200,
        headers: { "content-type": "text/html", refresh: `0;url=${to}` },
        body: "",
      }
    void this.#leave(askerOf(page, frame), to)
    return { _tag: "Deny" }
  }

  async #leave(asker: Asker, externalUrl: string): Promise<void> {
    const { page } = asker
    if (!leadsOutside(externalUrl) || this.#leaving.has(page)) return
    this.#leaving.add(page)
    if (await this.#permissions.ask({ ...asker, permission: "openExternal", externalUrl })) {
      this.#open(externalUrl)
      await wait(REST_MS)
    }
    this.#leaving.delete(page)
  }
}
