import { randomUUID } from "node:crypto"
import { EXTENSION_FILES } from "../../shared/extension-files.ts"
import type { FramedDocument } from "../../window/schemes.ts"
import type { PausedRequest, RequestAnswer } from "../navigation/interception.ts"
import type { NativePage } from "../page.ts"

const SHOWN = /^chrome-extension:\/\/([a-p]{32})(\/.*)?$/is

/**
 * Controlled frames refuse the pages of extensions, which a window's own document may show. Such a page gets an empty stand-in
 * in its frame, so that it has an address, a history and a title like others, and lies above it.
 */
export class ExtensionPages {
  readonly #origin = `https://extension-${randomUUID()}.invalid`
  /** Settles when Chromium has the extension: its page would stay dead above a stand-in that came sooner. False without one. */
  whenLoaded: (url: string) => Promise<boolean> = async () => false

  /** What the extension's page with this address may use in its frame. */
  featuresFor: (page: NativePage, url: string) => ReadonlyArray<string> = () => []

  /** The one that an extension's document belongs to: it lies above it, or popped up there. */
  pageBelow: (document: FramedDocument) => NativePage | undefined = () => undefined

  isStandIn(loaded: string): boolean {
    return loaded.startsWith(`${this.#origin}/`)
  }

  toLoaded(url: string): string {
    const [, id, path = "/"] = SHOWN.exec(url) ?? []
    return id === undefined ? url : `${this.#origin}/${id}${path}`
  }

  toShown(url: string): string {
    return this.isStandIn(url) ? `chrome-extension://${url.slice(this.#origin.length + 1)}` : url
  }

  /** What pauses here, and what web pages may load of an extension's files. */
  get patterns(): ReadonlyArray<string> {
    return [`${this.#origin}/*`, `https://*.${EXTENSION_FILES}/*`]
  }

  async decide(
    { url, isDocument, isRedirect }: PausedRequest,
    isMainFrame: () => boolean,
  ): Promise<RequestAnswer | undefined> {
    if (!this.isStandIn(url)) return undefined
    if (!isDocument || isRedirect || !isMainFrame()) return { _tag: "Deny" }
    if (!(await this.whenLoaded(this.toShown(url)))) return { _tag: "Fail" }
    const headers = {
      "content-type": "text/html",
      "content-security-policy": "default-src 'none'",
      "cache-control": "no-store",
    }
    return { _tag: "Fulfill", status: 200, headers, body: "<!doctype html>" }
  }
}
