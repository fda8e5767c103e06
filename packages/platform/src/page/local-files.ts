import { randomUUID } from "node:crypto"
import { readFile, stat } from "node:fs/promises"
import { extname } from "node:path"
import { fileURLToPath } from "node:url"
import type { PausedRequest, RequestAnswer } from "./interception.ts"

/** What Chromium doesn't find out from the content itself. */
const TYPES: Record<string, string> = {
  ".html": "text/html",
  ".htm": "text/html",
  ".xhtml": "application/xhtml+xml",
  ".svg": "image/svg+xml",
  ".css": "text/css",
  ".js": "text/javascript",
  ".mjs": "text/javascript",
  ".json": "application/json",
  ".txt": "text/plain",
  ".md": "text/plain",
  ".pdf": "application/pdf",
  ".wasm": "application/wasm",
}
const MAX_BYTES = 64 * 1024 * 1024
/** Documents get no origin, as everywhere: a file that someone sent must not read the others. */
const SANDBOX =
  "sandbox allow-scripts allow-forms allow-popups allow-popups-to-escape-sandbox allow-modals allow-downloads " +
  "allow-top-navigation-by-user-activation"

/**
 * Controlled frames refuse `file:` addresses. Files are served to them under a host that no network knows, and only to
 * pages that the user sent to a file.
 */
export class LocalFiles {
  readonly #origin = `https://file-${randomUUID()}.invalid`

  /** Requests of every kind pause under it. */
  get pattern(): string {
    return `${this.#origin}/*`
  }

  /** The address under which Chromium gets what we call `url`. */
  toLoaded(url: string): string {
    if (!/^file:/i.test(url) || !URL.canParse(url)) return url
    const { pathname, search, hash } = new URL(url)
    return `${this.#origin}${pathname}${search}${hash}`
  }

  toShown(url: string): string {
    return url.startsWith(`${this.#origin}/`) ? `file://${url.slice(this.#origin.length)}` : url
  }

  /** `shown` is the address of the asking page. */
  async decide({ url }: PausedRequest, shown: string | undefined): Promise<RequestAnswer | undefined> {
    if (!url.startsWith(`${this.#origin}/`)) return undefined
    if (!shown?.startsWith("file:")) return { _tag: "Deny" }
    try {
      const { origin, pathname } = new URL(this.toShown(url))
      const path = fileURLToPath(`${origin === "null" ? "file://" : origin}${pathname}`)
      if ((await stat(path)).size > MAX_BYTES) return { _tag: "Fail" }
      const type = TYPES[extname(path).toLowerCase()]
      const isDocument = type === undefined || /html|svg/.test(type)
      return {
        _tag: "Fulfill",
        status: 200,
        headers: {
          ...(type ? { "content-type": type } : {}),
          ...(isDocument ? { "content-security-policy": SANDBOX } : {}),
          "cache-control": "no-store",
        },
        body: await readFile(path),
      }
    } catch {
      return { _tag: "Fail" }
    }
  }
}
