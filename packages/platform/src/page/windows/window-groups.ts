import type { Protocol } from "devtools-protocol"
import { unlessGone } from "../../unless-gone.ts"
import type { ControlledFrame } from "../frames/controlled-frame.ts"
import type { PopupTarget } from "../frames/page-targets.ts"
import { parts, type Stance, stanceOf } from "./opener-policy.ts"

interface Member {
  /** The targets of the windows that can find each other. */
  group: Set<string>
  stance: Stance
  /** What a server has answered, until that is there. */
  coming?: { readonly url: string; readonly stance: Stance; readonly isParted: boolean } | undefined
}

/**
 * A window that its next document parts from others loses its name, which they gave it. Chromium sees to that, but then
 * names the document after the frame's element, which has kept the name.
 */
export class WindowGroups {
  readonly #members = new Map<string, Member>()
  readonly #frames = new Map<string, ControlledFrame>()

  /** A page opened a window that it can reach. */
  join({ targetId, openerId }: PopupTarget, openedIn = ""): void {
    const { group, stance } = this.#memberOf(openerId)
    const opening = stanceOf(openedIn)
    // A frame of another site doesn't speak for the page around it.
    const isForeign = openedIn.startsWith("http") && opening.origin !== stance.origin
    this.#members.set(targetId, {
      group: group.add(targetId),
      stance: { ...(isForeign ? opening : stance), isInitial: true },
    })
  }

  enter(frame: ControlledFrame): void {
    const { targetId, session } = frame
    this.#frames.set(targetId, frame)
    session.on("Page.frameNavigated", ({ frame: { id, url } }) => id === targetId && this.#commit(targetId, url))
    void session.closed.then(() => this.drop(targetId))
  }

  /** The targets of the windows that can find this one, which is among them. */
  around(targetId: string): ReadonlySet<string> {
    return this.#memberOf(targetId).group
  }

  drop(targetId: string): void {
    this.#members.get(targetId)?.group.delete(targetId)
    this.#members.delete(targetId)
    this.#frames.delete(targetId)
  }

  /** Chromium waits meanwhile: it names the frame of the next document as soon as a server, or a redirect, asks for a new one. */
  async answered(response: Protocol.Fetch.RequestPausedEvent): Promise<void> {
    const { frameId, request, responseHeaders, redirectedRequestId } = response
    const frame = this.#frames.get(frameId)
    if (frame === undefined) return
    const member = this.#memberOf(frameId)
    const before = redirectedRequestId === undefined ? undefined : member.coming
    const stance = stanceOf(request.url, responseHeaders)
    const isParting = parts(before?.stance ?? member.stance, stance)
    member.coming = { url: request.url, stance, isParted: isParting || before?.isParted === true }
    if (isParting && member.group.size > 1) await unlessGone(frame.call("unname"))
  }

  #memberOf(targetId: string): Member {
    const member = this.#members.get(targetId) ?? { group: new Set([targetId]), stance: stanceOf("") }
    this.#members.set(targetId, member)
    return member
  }

  #commit(targetId: string, url: string): void {
    const member = this.#memberOf(targetId)
    const coming = member.coming?.url === url ? member.coming : undefined
    member.coming = undefined
    // Blank documents and the like have the stance of the one before.
    if (coming || url.startsWith("http")) member.stance = coming?.stance ?? stanceOf(url)
    if (!coming?.isParted) return
    member.group.delete(targetId)
    member.group = new Set([targetId])
  }
}
