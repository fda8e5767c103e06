/*
 * Gives documents an address under a random host, and answers requests for that host from the
 * document itself. Pages are loaded with `toLoaded`, and `toShown` turns the address back.
 */
import { randomUUID } from "node:crypto"
import type { ServedDocument } from "@ferrune/engine"
import type { NativePage } from "../page.ts"
import type { PausedRequest, RequestAnswer } from "./interception.ts"

/** Documents of the application's own, under a host that no network knows. Each is for one page alone. */
export class ServedPages {
  readonly #origin = `https://served-${randomUUID()}.invalid`
  readonly #documents = new Map<string, ServedDocument & { readonly page: NativePage }>()

  serve(page: NativePage, document: ServedDocument): void {
    const served = { ...document, page }
    this.#documents.set(document.url, served)
    page.view.on("destroyed", () => {
      // The same address may have been served anew since, for another page: that newer entry must
      // outlive this one.
      if (this.#documents.get(document.url) === served) this.#documents.delete(document.url)
    })
  }

  /** The address under which Chromium gets what we call `url`. */
  toLoaded(url: string): string {
    // Encoding keeps the whole address in one path segment: "a/b?c" becomes "a%2Fb%3Fc", so no
    // part of it is taken for a path or query.
    return this.#documents.has(url) ? `${this.#origin}/${encodeURIComponent(url)}` : url
  }

  toShown(url: string): string {
    return url.startsWith(`${this.#origin}/`) ? decodeURIComponent(url.slice(this.#origin.length + 1)) : url
  }

  async decide(request: PausedRequest, page: NativePage | undefined): Promise<RequestAnswer | undefined> {
    const url = this.toShown(request.url)
    // An address that `toShown` leaves as it is lies outside this host, so others may decide on
    // it.
    if (url === request.url) return undefined
    const served = this.#documents.get(url)
    if (served === undefined || served.page !== page || request.isRedirect) return { _tag: "Deny" }
    const answer = await served.answer({ url, method: request.method })
    if (!answer.ok) return { _tag: "Fail" }
    const { status, headers } = answer
    return { _tag: "Fulfill", status, headers: Object.fromEntries(headers), body: await answer.bytes() }
  }
}
