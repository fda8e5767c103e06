import { readFile, rename, rm, writeFile } from "node:fs/promises"
import type { Protocol } from "devtools-protocol"
import { isOwnCookie, OWN_URL, UNLOCKING } from "../chromium/own-cookies.ts"
import type { KeyStore } from "../desktop/key-store.ts"
import { type DevToolsSession, isLate } from "../devtools.ts"
import { toNativeCookie, toProtocolCookie } from "./cookies.ts"

type Cookie = Protocol.Network.Cookie

/** Is lost together with the others, and only then. */
const MARK = { name: "kept", value: "1", url: OWN_URL, secure: true, httpOnly: true }

const keyOf = ({ name, domain, path, partitionKey }: Cookie): string =>
  JSON.stringify([name, domain, path, partitionKey])

/**
 * The cookies of one partition that end with the browser. Chromium keeps them over a restart for its first partition alone, and
 * where the user's session ends, it is gone before it can be asked for them. So a copy lies on the disk.
 */
export class EndingCookies {
  readonly #path: string
  readonly #key: () => Promise<KeyStore>
  #copied: string | undefined
  #last: Promise<unknown> = Promise.resolve()
  /** What went with the last Chromium is there again. */
  areBack = false

  constructor(path: string, key: () => Promise<KeyStore>) {
    this.#path = path
    this.#key = key
  }

  /** Puts back what went with the last Chromium. No page of the partition may load before. */
  async restore(session: DevToolsSession): Promise<void> {
    if (this.areBack) return
    await this.#inTurn(async () => {
      if (!this.areBack) await this.#putBack(session)
      this.areBack = true
    })
  }

  /** Chromium has ended. */
  lose(): void {
    this.areBack = false
  }

  copy(session: DevToolsSession): Promise<void> {
    return this.#inTurn(() => this.#copy(session))
  }

  /** Nothing that is cleared comes back, whenever the end comes. */
  clear(session: DevToolsSession, clear: () => Promise<void>): Promise<void> {
    return this.#inTurn(async () => {
      await this.#write([])
      await clear()
      await this.#copy(session)
    })
  }

  async #copy(session: DevToolsSession): Promise<void> {
    const { cookies } = await session.send("Network.getAllCookies")
    if (cookies.some(isOwnCookie)) await this.#write(cookies.filter((one) => one.session && !isOwnCookie(one)))
    // Chromium's network process has ended, or everything was cleared.
    else await this.#putBack(session)
  }

  async #putBack(session: DevToolsSession): Promise<void> {
    try {
      await this.#setMissing(session)
    } catch (cause) {
      // The next frame tries it again.
      if (session.isClosed) throw cause
      // Chromium's network process stands still, or has ended and taken along what was there already.
      if (isLate(cause)) return this.#putBack(session)
      console.error("Cookies ended with the browser", cause)
      // Whoever signs in now would be the one of the copy again at the next start.
      await this.#write([])
    }
  }

  /** What a site has set since stays. */
  async #setMissing(session: DevToolsSession): Promise<void> {
    const reading = session.send("Network.getAllCookies", undefined, UNLOCKING)
    const [copies, { cookies }] = await Promise.all([this.#read(), reading])
    const present = new Set(cookies.map(keyOf))
    const missing = copies.filter((cookie) => !present.has(keyOf(cookie)))
    const set = async (cookie: Cookie) => {
      const params = { ...toProtocolCookie(toNativeCookie(cookie)), priority: cookie.priority }
      await session.send("Network.setCookie", params).catch((cause: unknown) => {
        // The others come back without one that Chromium refuses.
        if (isLate(cause)) throw cause
      })
    }
    await Promise.all(missing.map(set))
    await session.send("Network.setCookie", MARK)
  }

  async #read(): Promise<ReadonlyArray<Cookie>> {
    const key = await this.#key()
    try {
      this.#copied ??= key.unlock(await readFile(this.#path))
      return JSON.parse(this.#copied)
    } catch (cause) {
      if ((cause as NodeJS.ErrnoException).code === "ENOENT") return []
      throw cause
    }
  }

  async #write(cookies: ReadonlyArray<Cookie>): Promise<void> {
    const text = JSON.stringify(cookies)
    if (text === this.#copied) return
    if (cookies.length === 0) await rm(this.#path, { force: true })
    else {
      const next = `${this.#path}.next`
      await writeFile(next, (await this.#key()).protect(text), { mode: 0o600, flush: true })
      await rename(next, this.#path)
    }
    this.#copied = text
  }

  #inTurn(work: () => Promise<void>): Promise<void> {
    const done = this.#last.then(work)
    this.#last = done.catch(() => {})
    return done
  }
}
