import { randomUUID } from "node:crypto"
import { readFile, stat } from "node:fs/promises"
import { extname } from "node:path"
import { setTimeout } from "node:timers/promises"
import { fileURLToPath } from "node:url"
import type { FrameTree, PageFrame } from "../frames/frame-tree.ts"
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
const FONT = /\.(woff2?|ttf|otf)$/i
const MAX_BYTES = 64 * 1024 * 1024
/** Documents get no origin, as everywhere: a downloaded file must not read the others. */
const SANDBOX =
  "sandbox allow-scripts allow-forms allow-popups allow-popups-to-escape-sandbox allow-modals allow-downloads " +
  "allow-top-navigation-by-user-activation"
/** A document's first requests may overtake the news that it is there. */
const ARRIVAL_TRIES = 50
const ARRIVAL_PAUSE_MS = 20

interface Failure {
  readonly code: number
  readonly reason: string
}

const NOT_FOUND: Failure = { code: -6, reason: "ERR_FILE_NOT_FOUND" }
const TOO_BIG: Failure = { code: -8, reason: "ERR_FILE_TOO_BIG" }
const DENIED: Failure = { code: -10, reason: "ERR_ACCESS_DENIED" }

const headersFor = (path: string): Record<string, string> => {
  const type = TYPES[extname(path).toLowerCase()]
  return {
    ...(type ? { "content-type": type } : {}),
    // Chromium's viewer doesn't run in a sandbox, and keeps the file's own scripts from the origin.
    ...(type === "application/pdf" ? {} : { "content-security-policy": SANDBOX }),
    ...(FONT.test(path) ? { "access-control-allow-origin": "null" } : {}),
    "referrer-policy": "no-referrer",
    "cache-control": "no-store",
  }
}

/** Devices and pipes never end, or never begin. */
const read = async (url: string): Promise<RequestAnswer | Failure> => {
  try {
    const path = fileURLToPath(url)
    const found = await stat(path)
    if (!found.isFile()) return DENIED
    if (found.size > MAX_BYTES) return TOO_BIG
    const body = found.size === 0 ? "" : await readFile(path)
    return { _tag: "Fulfill", status: 200, headers: headersFor(path), body }
  } catch (cause) {
    return (cause as NodeJS.ErrnoException).code === "EACCES" ? DENIED : NOT_FOUND
  }
}

/**
 * Controlled frames refuse `file:` addresses. Files are served to them under a host that no network knows. A file can tell
 * that host to anyone, so knowing it opens nothing: files are for the user, and for documents that are files themselves.
 */
export class LocalFiles {
  readonly #origin = `https://file-${randomUUID()}.invalid`
  /** Chromium can't be told why a request fails. */
  readonly #failures = new WeakMap<FrameTree, Failure>()

  /** Requests of every kind pause under it. */
  get pattern(): string {
    return `${this.#origin}/*`
  }

  isFile(loaded: string): boolean {
    return loaded.startsWith(`${this.#origin}/`)
  }

  /** The address under which Chromium gets what we call `url`. */
  toLoaded(url: string): string {
    if (!/^file:/i.test(url) || !URL.canParse(url)) return url
    const { pathname, search, hash } = new URL(url)
    return `${this.#origin}${pathname}${search}${hash}`
  }

  toShown(url: string): string {
    return this.isFile(url) ? `file://${url.slice(this.#origin.length)}` : url
  }

  /** Why the last file that the page was to show didn't load. */
  failureIn(tree: FrameTree): Failure | undefined {
    return this.#failures.get(tree)
  }

  /** Whether a main frame may go to a file is for its page to say, before this is asked. */
  async decide(request: PausedRequest, treeOf: () => FrameTree | undefined): Promise<RequestAnswer | undefined> {
    if (!this.isFile(request.url)) return undefined
    const tree = treeOf()
    const isPage = request.isDocument && request.frameId === tree?.main.id
    if (request.isRedirect || !(isPage || (await this.#isAskedByFile(request, treeOf)))) return { _tag: "Deny" }
    const answer = await read(this.toShown(request.url))
    if ("_tag" in answer) return answer
    if (isPage) this.#failures.set(tree, answer)
    return { _tag: "Fail" }
  }

  async #isAskedByFile({ frameId, isDocument }: PausedRequest, treeOf: () => FrameTree | undefined): Promise<boolean> {
    for (let tries = 0; tries < ARRIVAL_TRIES; tries++) {
      const tree = treeOf()
      const frame = tree?.get(frameId)
      if (tree && this.#showsFile(tree, isDocument ? tree.get(frame?.parentId ?? "") : frame)) return true
      await setTimeout(ARRIVAL_PAUSE_MS)
    }
    return false
  }

  #showsFile(tree: FrameTree, frame: PageFrame | undefined): boolean {
    if (frame?.url.startsWith("about:")) return this.#showsFile(tree, tree.get(frame.parentId ?? ""))
    return frame !== undefined && this.isFile(frame.url)
  }
}
