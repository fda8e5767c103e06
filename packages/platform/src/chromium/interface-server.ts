/*
 * Answers HTTP/2 requests over TLS on a loopback port with content looked up by path. A request
 * has to name the expected host and carry no sign of coming from a page; its path is then decoded
 * and normalised, and the extension decides whether it can be served. Content comes from held
 * scripts, the host document or the given source, with the built-in answers as a last resort. A
 * lookup that fails ends as a plain 404.
 */
import { readFile } from "node:fs/promises"
import {
  createSecureServer,
  type Http2SecureServer,
  type IncomingHttpHeaders,
  type ServerHttp2Stream,
} from "node:http2"
import type { AddressInfo } from "node:net"
import { extname, join, normalize } from "node:path"
import type { Certificate } from "./certificate.ts"
import { HeldScripts } from "./held-scripts.ts"
import { readHostFiles } from "./host-files.ts"
import { MANIFEST, PLAIN_ICON } from "./manifest.ts"

/**
 * Doubles as the list of what can be served: #read gives up on an extension that has no entry
 * here.
 */
const TYPES: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".ts": "text/javascript; charset=utf-8",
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
}

/**
 * Asked only when #read found nothing, so an /icon.svg among the files wins over this one. The
 * manifest is answered from here, as .webmanifest has no entry in TYPES.
 */
const BUILT_IN: Record<string, Answer> = {
  "/.well-known/manifest.webmanifest": { type: "application/manifest+json", body: JSON.stringify(MANIFEST) },
  "/icon.svg": { type: "image/svg+xml", body: PLAIN_ICON },
}

type Source = (name: string) => Promise<Buffer>

const FETCH_TIMEOUT_MS = 10_000

export const sourceOf = (folder: string, url: string | undefined): Source => {
  if (url === undefined) return (name) => readFile(join(folder, name))
  return async (name) => {
    // The dot makes the name relative and so keeps the folder of the base: /main.js against a base
    // path /app/ gives /app/main.js. Without its final slash, app would be dropped.
    const response = await fetch(new URL(`.${name}`, url), { signal: AbortSignal.timeout(FETCH_TIMEOUT_MS) })
    if (!response.ok) throw new Error(`${response.url} answered ${response.status}`)
    return Buffer.from(await response.arrayBuffer())
  }
}

/** Chromium fetches an app's files in nobody's name. */
const isForPage = ({ "sec-fetch-site": site = "none", "sec-fetch-mode": mode }: IncomingHttpHeaders): boolean =>
  site !== "none" || mode === "navigate"

/**
 * Serves the shipped interface files to our own Chromium. It holds nothing private: whatever is travels through the pipe.
 * Files below `/host/` are the host document's.
 */
export class InterfaceServer {
  readonly #host: string
  readonly #files: Source
  readonly #server: Http2SecureServer
  readonly #held = new HeldScripts()
  readonly #hostFiles = readHostFiles()

  private constructor(host: string, files: Source, server: Http2SecureServer) {
    this.#host = host
    this.#files = files
    this.#server = server
    server.on("stream", (stream, headers) => void this.#respond(stream, headers))
    server.on("sessionError", () => {})
  }

  static async start(host: string, files: Source, { key, cert }: Certificate): Promise<InterfaceServer> {
    const server = createSecureServer({ key, cert })
    await new Promise<void>((resolve, reject) => {
      server.once("error", reject)
      // Port 0 lets the system pick a free one, which the port getter reads back.
      server.listen(0, "127.0.0.1", resolve)
    })
    return new InterfaceServer(host, files, server)
  }

  get port(): number {
    return (this.#server.address() as AddressInfo).port
  }

  stop(): void {
    this.#server.close()
  }

  async #respond(stream: ServerHttp2Stream, headers: IncomingHttpHeaders): Promise<void> {
    stream.on("error", () => {})
    const path = headers[":path"] ?? ""
    const isOurs = headers[":authority"] === this.#host && !isForPage(headers)
    // Nobody awaits #respond, so a rejected lookup has to end here, as undefined.
    const answer = isOurs ? await this.#find(path).catch(() => undefined) : undefined
    // The other side may have closed the stream during the lookup, and respond would then throw.
    if (stream.destroyed) return
    stream.respond({
      ":status": answer ? 200 : 404,
      "content-type": answer?.type ?? "text/plain",
      "cache-control": "no-store",
    })
    stream.end(answer?.body)
  }

  async #find(path: string): Promise<Answer | undefined> {
    // Normalising must follow decoding, as an escaped slash can hide steps upwards:
    // /a/..%2F..%2Fb.js becomes /a/../../b.js, then /b.js.
    const name = normalize(decodeURIComponent(new URL(path, "https://interface").pathname))
    return (await this.#read(name).catch(() => undefined)) ?? BUILT_IN[name]
  }

  async #read(name: string): Promise<Answer | undefined> {
    const type = TYPES[extname(name)]
    if (type === undefined) return undefined
    if (name.startsWith("/held/")) return { type, body: await this.#held.read(name) }
    const hostFile = name.startsWith("/host/") ? (await this.#hostFiles).get(name.slice("/host/".length)) : undefined
    // An empty host file is still served, since ?? passes over undefined alone.
    return { type, body: hostFile ?? (await this.#files(name)) }
  }
}
