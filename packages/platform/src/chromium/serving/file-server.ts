import { randomUUID } from "node:crypto"
import { createReadStream } from "node:fs"
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http"
import type { AddressInfo } from "node:net"
import { pipeline } from "node:stream/promises"

interface OfferedFile {
  readonly path: string
  readonly size: number
  readonly headers: Readonly<Record<string, string>>
}

/** A film keeps its connection until all of an answer has played, and Chromium opens six. It asks for the next part by itself. */
const PART_BYTES = 4_000_000

const rangeOf = (asked = "", size: number) => {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(asked) ?? []
  if (!from && !to) return undefined
  if (!from) return { start: Math.max(0, size - Number(to)), end: size - 1 }
  const start = Number(from)
  return { start, end: Math.min(to ? Number(to) : start + PART_BYTES - 1, size - 1) }
}

/**
 * Hands files of any size to our own Chromium, as it reads them: through the pipe each would have to go at once. Only what was
 * offered can be fetched, under an address that nobody can guess and that no document gets to know.
 */
export class FileServer {
  readonly #offered = new Map<string, OfferedFile>()
  readonly #server: Server

  private constructor() {
    this.#server = createServer((request, response) => void this.#respond(request, response)).unref()
  }

  static async start(): Promise<FileServer> {
    const files = new FileServer()
    await new Promise<void>((resolve, reject) => {
      files.#server.once("error", reject).listen(0, "127.0.0.1", resolve)
    })
    return files
  }

  /** Chromium would let a document that comes from this machine reach whatever else runs here. */
  get flag(): string {
    return `--ip-address-space-overrides=${this.#host}=public`
  }

  /** The address is good for one answer. */
  offer(file: OfferedFile): string {
    const path = `/${randomUUID()}`
    this.#offered.set(path, file)
    return `http://${this.#host}${path}`
  }

  get #host(): string {
    return `127.0.0.1:${(this.#server.address() as AddressInfo).port}`
  }

  async #respond({ url = "", headers: { range: asked }, socket }: IncomingMessage, response: ServerResponse) {
    const file = this.#offered.get(url)
    if (!file) return void socket.destroy()
    this.#offered.delete(url)
    const { path, size, headers } = file
    const range = rangeOf(asked, size)
    if (range && range.start > range.end)
      return void response.writeHead(416, { "content-range": `bytes */${size}` }).end()
    const { start, end } = range ?? { start: 0, end: size - 1 }
    response.writeHead(range ? 206 : 200, {
      ...headers,
      "accept-ranges": "bytes",
      "content-length": end - start + 1,
      ...(range && { "content-range": `bytes ${start}-${end}/${size}` }),
    })
    if (size === 0) return void response.end()
    // Whoever seeks in a film leaves the rest of an answer.
    await pipeline(createReadStream(path, { start, end }), response).catch(() => response.destroy())
  }
}
