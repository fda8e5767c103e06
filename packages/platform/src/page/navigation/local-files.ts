import { isUtf8 } from "node:buffer"
import { randomUUID } from "node:crypto"
import { constants, createReadStream } from "node:fs"
import { access, readFile, stat } from "node:fs/promises"
import { extname } from "node:path"
import { buffer } from "node:stream/consumers"
import { setTimeout } from "node:timers/promises"
import { fileURLToPath } from "node:url"
import type { FileServer } from "../../chromium/serving/file-server.ts"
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
  ".mp4": "video/mp4",
  ".m4v": "video/mp4",
  ".mov": "video/mp4",
  ".webm": "video/webm",
  ".mkv": "video/webm",
  ".ogv": "video/ogg",
  ".mp3": "audio/mpeg",
  ".m4a": "audio/mp4",
  ".aac": "audio/aac",
  ".ogg": "audio/ogg",
  ".oga": "audio/ogg",
  ".opus": "audio/ogg",
  ".flac": "audio/flac",
  ".wav": "audio/wav",
}
const TEXT = /^text\/|json$/
/** Chromium has documents of its own for these, which run nothing of the file's and need its origin to get it. */
const SHOWN_BY_CHROMIUM = /^(audio|video)\/|^application\/pdf$/
/** What any page may include. The rest Chromium keeps from a page's process, but not when it comes through the pipe. */
const INCLUDED = /\.(avif|bmp|css|gif|ico|jpe?g|m?js|png|svg|webp)$/i
/** Up to here the pipe is faster than a request to the server. */
const PIPED_BYTES = 32 * 1024
const FONT = /\.(woff2?|ttf|otf)$/i
/** Enough to tell an encoding by. */
const HEAD_BYTES = 1024 * 1024
/** Where a page names its own encoding, and where Chromium finds the type of a file without a known name. */
const START_BYTES = 4096
/** Documents get no origin, as everywhere: a downloaded file must not read the others. */
const SANDBOX =
  "sandbox allow-scripts allow-forms allow-popups allow-popups-to-escape-sandbox allow-modals allow-downloads " +
  "allow-top-navigation-by-user-activation"
const ARRIVAL_TRIES = 50
const ARRIVAL_PAUSE_MS = 20

interface Failure {
  readonly code: number
  readonly reason: string
}

const NOT_FOUND: Failure = { code: -6, reason: "ERR_FILE_NOT_FOUND" }
const DENIED: Failure = { code: -10, reason: "ERR_ACCESS_DENIED" }

const isUtf8Head = (head: Buffer): boolean => {
  const cutBytes = head.length < HEAD_BYTES ? [0] : [0, 1, 2, 3]
  return cutBytes.some((cut) => isUtf8(head.subarray(0, head.length - cut)))
}

/** Chromium guesses UTF-8 only for files that it opens itself. */
const typeOf = async (path: string, isDocument: boolean): Promise<string | undefined> => {
  const known = TYPES[extname(path).toLowerCase()]
  if (known ? !TEXT.test(known) : !isDocument) return known
  const head = await buffer(createReadStream(path, { end: HEAD_BYTES - 1 }))
  const start = head.toString("latin1", 0, START_BYTES)
  const isTold = known ? known === "text/html" && /<meta[^>]+charset/i.test(start) : /^\s*[<%]|\0/.test(start)
  return isTold || !isUtf8Head(head) ? known : `${known ?? "text/plain"}; charset=utf-8`
}

const headersFor = (path: string, type: string | undefined): Record<string, string> => ({
  ...(type ? { "content-type": type } : {}),
  ...(SHOWN_BY_CHROMIUM.test(type ?? "") ? {} : { "content-security-policy": SANDBOX }),
  ...(FONT.test(path) ? { "access-control-allow-origin": "null" } : {}),
  "referrer-policy": "no-referrer",
  "cache-control": "no-store",
})

/** A document's first requests may overtake the news that it is there. */
const arrives = async (isThere: () => boolean): Promise<boolean> => {
  for (let tries = 0; tries < ARRIVAL_TRIES; tries++) {
    if (isThere()) return true
    await setTimeout(ARRIVAL_PAUSE_MS)
  }
  return false
}

/**
 * Controlled frames refuse `file:` addresses. Files are served to them under a host that no network knows. A file can tell
 * that host to anyone, so knowing it opens nothing: files are for the user, and for documents that are files themselves.
 */
export class LocalFiles {
  readonly #origin = `https://file-${randomUUID()}.invalid`
  /** Chromium can't be told why a request fails. */
  readonly #failures = new WeakMap<FrameTree, Failure>()
  readonly #server: FileServer

  constructor(server: FileServer) {
    this.#server = server
  }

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
    const isAllowed = !request.isRedirect && (isPage || (await arrives(() => this.#isAskedByFile(request, treeOf()))))
    if (!isAllowed) return { _tag: "Deny" }
    const answer = await this.#find(request)
    if ("_tag" in answer) return answer
    if (isPage) this.#failures.set(tree, answer)
    return { _tag: "Fail" }
  }

  /** Devices and pipes never end, or never begin. */
  async #find(request: PausedRequest): Promise<RequestAnswer | Failure> {
    try {
      const path = fileURLToPath(this.toShown(request.url))
      const found = await stat(path)
      if (!found.isFile()) return DENIED
      await access(path, constants.R_OK)
      const type = await typeOf(path, request.isDocument)
      const headers = headersFor(path, type)
      if (!request.isDocument && INCLUDED.test(path) && found.size <= PIPED_BYTES)
        return { _tag: "Fulfill", status: 200, headers, body: await readFile(path) }
      return { _tag: "Continue", from: this.#server.offer({ path, size: found.size, headers }) }
    } catch (cause) {
      return (cause as NodeJS.ErrnoException).code === "EACCES" ? DENIED : NOT_FOUND
    }
  }

  #isAskedByFile({ frameId, isDocument }: PausedRequest, tree: FrameTree | undefined): boolean {
    const frame = tree?.get(frameId)
    return tree !== undefined && this.#showsFile(tree, isDocument ? tree.get(frame?.parentId ?? "") : frame)
  }

  #showsFile(tree: FrameTree, frame: PageFrame | undefined): boolean {
    if (frame?.url.startsWith("about:")) return this.#showsFile(tree, tree.get(frame.parentId ?? ""))
    return frame !== undefined && this.isFile(frame.url)
  }
}
