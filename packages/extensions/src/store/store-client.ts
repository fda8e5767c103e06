/**
 * Asks an extension store for updates and downloads what it offers. `find` sends the id, with the
 * installed version if there is one, and `offerIn` picks that extension's part out of the answer.
 * The resulting offer is what `download` needs. Both requests go through `#fetch`, which turns a
 * failed connection or an error status into a readable error.
 */
export interface Offer {
  readonly version: string
  readonly url: string
}

const PATIENCE_MS = 30_000
const DOWNLOAD_PATIENCE_MS = 300_000
const MAX_BYTES = 256 * 1024 * 1024

const ENTITIES: Readonly<Record<string, string>> = { amp: "&", lt: "<", gt: ">", quot: '"', apos: "'" }

/**
 * The closing quote must be the same as the opening one. Entities are replaced in one pass, so
 * `&amp;lt;` becomes `&lt;` and no more, and unknown ones stay.
 */
const attribute = (element: string, name: string): string | undefined =>
  new RegExp(`\\s${name}=(["'])(.*?)\\1`, "s")
    .exec(element)?.[2]
    ?.replace(/&(\w+);/g, (whole, entity: string) => ENTITIES[entity] ?? whole)

/** What the answer says of one extension: nothing when the store has nothing newer. */
export const offerIn = (answer: string, id: string): Offer | undefined => {
  // Each part begins just after `<app`, so the space before `appid` is still there for `attribute`
  // to match. An id that isn't found leads to no offer.
  const app = answer.split("<app").find((part) => attribute(part, "appid") === id) ?? ""
  const [check = ""] = /<updatecheck[^>]*>/s.exec(app) ?? []
  const [url, version, status] = ["codebase", "version", "status"].map((name) => attribute(check, name))
  return url !== undefined && version !== undefined && status !== "noupdate" ? { url, version } : undefined
}

const readAll = async (response: Response): Promise<Buffer> => {
  const parts: Array<Uint8Array> = []
  let size = 0
  for await (const part of response.body ?? []) {
    // Counted as the bytes arrive, so a body that is too large is given up before all of it is in
    // memory.
    size += part.length
    if (size > MAX_BYTES) throw new Error("It is too large")
    parts.push(part)
  }
  return Buffer.concat(parts)
}

/** Asks a store in the words of its update protocol. */
export class StoreClient {
  readonly #address: string
  readonly #browserVersion: () => Promise<string>

  constructor(address: string, browserVersion: () => Promise<string>) {
    this.#address = address
    this.#browserVersion = browserVersion
  }

  /** The newest version, or the one that follows `installed`. */
  async find(id: string, installed?: string): Promise<Offer | undefined> {
    const url = new URL(this.#address)
    url.searchParams.set("response", "updatecheck")
    url.searchParams.set("acceptformat", "crx3")
    url.searchParams.set("prodversion", await this.#browserVersion())
    // One parameter that holds a query of its own: `searchParams` encodes its `=` and `&`, so they
    // don't split the outer one.
    url.searchParams.set("x", `id=${id}${installed === undefined ? "" : `&v=${installed}`}&uc`)
    return offerIn(await (await this.#fetch(url.href, PATIENCE_MS)).text(), id)
  }

  async download({ url }: Offer): Promise<Buffer> {
    if (!/^https?:/.test(url)) throw new Error("The store sent a wrong address")
    return readAll(await this.#fetch(url, DOWNLOAD_PATIENCE_MS))
  }

  async #fetch(url: string, patience: number): Promise<Response> {
    // The time limit also covers reading the body, hence the longer patience for downloads.
    const response = await fetch(url, { signal: AbortSignal.timeout(patience) }).catch((cause: unknown) => {
      throw new Error("The store can't be reached", { cause })
    })
    if (!response.ok) throw new Error(`The store answered with an error (${response.status})`)
    return response
  }
}
