/*
 * Serves a till page on the loopback address and passes the page's API calls to a register that
 * the test can also read directly. Paths outside /api/ get the page, with the boot record and the
 * register's state at that moment written into it. Tests change away and slownessMillis between
 * requests to imitate a lost or slow connection.
 */
import { once } from "node:events"
import { createServer, type IncomingMessage } from "node:http"
import type { AddressInfo } from "node:net"
import { join } from "node:path"
import { json } from "node:stream/consumers"
import { setTimeout as wait } from "node:timers/promises"
import { bundlePage } from "../apps/quarn/bundle-page.ts"
import type { BootRecord } from "../apps/quarn/src/caisse/records/boot.ts"
import { StandInRegister } from "../apps/quarn/src/caisse/stand-in/register.fixture.ts"

const entry = join(import.meta.dirname, "..", "apps/quarn/src/caisse/stand-in/page.fixture.ts")

/** A till in a page of its own register, as a shop's server gives it. */
export class TillServer {
  readonly #register: StandInRegister
  readonly #boot: BootRecord
  readonly #server = createServer(async (request, response) => {
    const { url = "/" } = request
    if (!url.startsWith("/api/")) {
      response.writeHead(200, { "content-type": "text/html; charset=utf-8" }).end(this.#page())
      return
    }
    // The page itself was answered above, so it can still be reloaded while away is true. Cutting
    // the socket makes the call fail in the browser instead of bringing an error status.
    if (this.away) {
      request.socket.destroy()
      return
    }
    const [status, reply] = await this.#answer(request, url)
    response.writeHead(status, { "content-type": "application/json" }).end(JSON.stringify(reply))
  })
  readonly #bundle: Awaited<ReturnType<typeof bundlePage>>
  /** No request gets an answer. */
  away = false
  /**
   * Waited after the register has taken the call, so its state has already changed while the page
   * still awaits the reply.
   */
  slownessMillis = 0

  private constructor(boot: BootRecord, bundle: Awaited<ReturnType<typeof bundlePage>>) {
    this.#boot = boot
    this.#bundle = bundle
    this.#register = new StandInRegister(boot.establishment ?? {})
  }

  static async start(boot: BootRecord): Promise<TillServer> {
    const server = new TillServer(boot, await bundlePage("caisse", entry))
    // Port 0 lets the system pick a free one, which address can read only once the server listens.
    await once(server.#server.listen(0, "127.0.0.1"), "listening")
    return server
  }

  get register(): StandInRegister {
    return this.#register
  }

  get address(): string {
    return `http://127.0.0.1:${(this.#server.address() as AddressInfo).port}/app/pos`
  }

  stop(): void {
    // close alone would leave connections in use open.
    this.#server.close().closeAllConnections()
  }

  async #answer(request: IncomingMessage, url: string) {
    const body = request.method === "POST" ? ((await json(request)) as Readonly<Record<string, unknown>>) : undefined
    const answer = this.#register.answerTill(url, body)
    await wait(this.slownessMillis)
    return answer
  }

  #page(): string {
    const { script, style } = this.#bundle
    // Escaping "<" keeps a "</script>" inside the data from ending its element, and JSON parsing
    // restores it.
    const boot = JSON.stringify({ ...this.#boot, state: this.#register.state }).replaceAll("<", "\\u003c")
    return `<!doctype html>
<html lang="fr" class="theme">
<head><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>Caisse</title>
<style>${style} .toast{position:fixed;top:64px;left:50%;translate:-50%;z-index:99;pointer-events:none;width:max-content;max-width:90vw;padding:10px 16px;border-radius:12px;background:var(--palette);box-shadow:var(--float-shadow)} .toast:empty{display:none}</style></head>
<body><div id="pos-root"></div><div id="notice" class="toast"></div>
<script type="application/json" id="pos-boot">${boot}</script><script>${script}</script></body></html>`
  }
}
