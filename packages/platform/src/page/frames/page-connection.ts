/*
 * Holds the session that a caller's `find` yields and tells the owner when it is taken and when it
 * is lost, whichever side ends it.
 */
import type { DevToolsSession } from "../../devtools.ts"

interface ConnectionEnds {
  /** Hears everything from the page. */
  readonly taken: (session: DevToolsSession) => void
  readonly lost: () => void
}

/** One session with a page, until either side ends it. */
export class PageConnection {
  readonly #ends: ConnectionEnds
  #session: DevToolsSession | undefined

  constructor(ends: ConnectionEnds) {
    this.#ends = ends
  }

  get session(): DevToolsSession | undefined {
    return this.#session?.isClosed ? undefined : this.#session
  }

  async attach(find: () => Promise<DevToolsSession>): Promise<void> {
    if (this.session) return
    const session = await find()
    this.#session = session
    this.#ends.taken(session)
    void session.closed.then(() => this.#lose(session))
  }

  detach(): void {
    const session = this.#session
    if (session === undefined) return
    void session.detach()
    this.#lose(session)
  }

  #lose(session: DevToolsSession): void {
    // After `detach`, the session's own closing may lead here again. By then the field holds
    // nothing or a newer session, so `lost` is told once and the newer one stays.
    if (this.#session !== session) return
    this.#session = undefined
    session.close()
    this.#ends.lost()
  }
}
