import { readFile } from "node:fs/promises"
import type { Http2SecureServer, IncomingHttpHeaders, OutgoingHttpHeaders, ServerHttp2Stream } from "node:http2"
import { type AddressInfo, createServer, type Server } from "node:net"
import { extname, join, normalize } from "node:path"
import { setImmediate as nextTurn } from "node:timers/promises"
import { FIRST_VIEW, FRAMING, HOST_DOCUMENT, MANIFEST, PLAIN_ICON, WITH_FILE } from "../../shared/manifest.ts"
import type { Ground } from "../ground.ts"
import type { Certificate } from "./certificate.ts"
import { HeldScripts } from "./held-scripts.ts"
import { preloadsOf } from "./preloads.ts"

const TYPES: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".webp": "image/webp",
  ".jpg": "image/jpeg",
  ".gif": "image/gif",
  ".ico": "image/x-icon",
  ".woff2": "font/woff2",
  ".wasm": "application/wasm",
  ".mp3": "audio/mpeg",
  ".ogg": "audio/ogg",
  ".wav": "audio/wav",
  ".txt": "text/plain; charset=utf-8",
}

interface Answer {
  readonly type: string
  readonly body: Buffer | string
  readonly headers?: OutgoingHttpHeaders
}

const BUILT_IN: Record<string, Answer> = {
  "/.well-known/manifest.webmanifest": { type: "application/manifest+json", body: JSON.stringify(MANIFEST) },
  "/icon.svg": { type: "image/svg+xml", body: PLAIN_ICON },
}

interface Source {
  readonly read: (name: string) => Promise<Buffer>
  /** Its files may change while the browser runs. */
  readonly isChanging: boolean
}

const NOT_KEPT = { "cache-control": "no-store" }
const hostWith = (content: string, ground: string | undefined): string => {
  const [style, edge] = ground
    ? [` style="background: ${ground}"`, `<meta name="theme-color" content="${ground}">`]
    : ["", ""]
  return `<!doctype html><html lang="en"${style}><title>Ferrune Browser</title>${edge}<body>${content}`
}

/** The first view takes this frame for its own, and shows it. In a line of text it would have Chromium look for a font first. */
const framed = (file: string): string =>
  `<iframe name="${FIRST_VIEW}" src="${file}" allow="${FRAMING.allow}" sandbox="${FRAMING.sandbox}" style="position: fixed; visibility: hidden"></iframe>`

const FETCH_TIMEOUT_MS = 10_000

export const sourceOf = (folder: string, url: string | undefined): Source => {
  if (url === undefined) return { read: (name) => readFile(join(folder, name)), isChanging: false }
  const read = async (name: string) => {
    const response = await fetch(new URL(`.${name}`, url), { signal: AbortSignal.timeout(FETCH_TIMEOUT_MS) })
    if (!response.ok) throw new Error(`${response.url} answered ${response.status}`)
    return Buffer.from(await response.arrayBuffer())
  }
  return { read, isChanging: true }
}

/** Chromium fetches an app's files on behalf of no page. */
const isForPage = ({ "sec-fetch-site": site = "none", "sec-fetch-mode": mode }: IncomingHttpHeaders): boolean =>
  site !== "none" || mode === "navigate"

/** Serves the shipped interface files to our own Chromium. It holds nothing private: whatever is travels through the pipe. */
export class InterfaceServer {
  readonly #host: string
  readonly #files: Source
  readonly #ground: Ground
  readonly #listener: Server
  readonly #held = new HeldScripts()
  /** Comes with the first window's document. */
  carriedFile: string | undefined
  /** Chromium ended its connection. */
  onLeft: (() => void) | undefined

  private constructor(host: string, files: Source, ground: Ground, listener: Server, certificate: Certificate) {
    this.#host = host
    this.#ground = ground
    this.#files = files
    this.#listener = listener
    const server = this.#makeServer(certificate)
    listener.on("connection", (socket) => {
      socket.on("error", () => {})
      socket.on("close", () => this.onLeft?.())
      void server.then((made) => made.emit("connection", socket))
    })
  }

  static async start(host: string, files: Source, ground: Ground, certificate: Certificate): Promise<InterfaceServer> {
    const listener = createServer({ pauseOnConnect: true, noDelay: true })
    await new Promise<void>((resolve, reject) => {
      listener.once("error", reject)
      listener.listen(0, "127.0.0.1", resolve)
    })
    return new InterfaceServer(host, files, ground, listener, certificate)
  }

  get port(): number {
    return (this.#listener.address() as AddressInfo).port
  }

  stop(): void {
    this.#listener.close()
  }

  /** Chromium can be started as soon as there is a port, and this takes as long as all else before that. */
  async #makeServer({ key, cert }: Certificate): Promise<Http2SecureServer> {
    await nextTurn()
    const { createSecureServer } = await import("node:http2")
    return createSecureServer({ key, cert })
      .on("stream", (stream, headers) => void this.#respond(stream, headers))
      .on("sessionError", () => {})
  }

  async #respond(stream: ServerHttp2Stream, headers: IncomingHttpHeaders): Promise<void> {
    stream.on("error", () => {})
    const path = headers[":path"] ?? ""
    const isOurs = headers[":authority"] === this.#host && !isForPage(headers)
    const answer = isOurs ? await this.#find(path).catch(() => undefined) : undefined
    if (stream.destroyed) return
    stream.respond({
      ":status": answer ? 200 : 404,
      "content-type": answer?.type ?? "text/plain",
      ...answer?.headers,
    })
    stream.end(answer?.body)
  }

  async #find(path: string): Promise<Answer | undefined> {
    const name = normalize(decodeURIComponent(new URL(path, "https://interface").pathname))
    return (await this.#read(name, path.endsWith(WITH_FILE)).catch(() => undefined)) ?? BUILT_IN[name]
  }

  async #read(name: string, hasFile: boolean): Promise<Answer | undefined> {
    const type = TYPES[extname(name)]
    if (type === undefined) return undefined
    if (name.startsWith("/held/")) return { type, body: await this.#held.read(name), headers: NOT_KEPT }
    if (name === HOST_DOCUMENT) {
      const content = hasFile && this.carriedFile ? framed(this.carriedFile) : ""
      return { type, body: hostWith(content, this.#ground.read()), headers: await this.#preloads() }
    }
    // Told nothing, Chromium shares a file among the documents of a window, and keeps it no longer than that window.
    return { type, body: await this.#files.read(name), headers: this.#files.isChanging ? NOT_KEPT : {} }
  }

  /** The interface's files are fetched while the host document opens. */
  async #preloads(): Promise<OutgoingHttpHeaders> {
    const document = this.#files.isChanging ? "" : await this.#files.read("/index.html").catch(() => "")
    return { link: preloadsOf(String(document)).join(", ") }
  }
}
