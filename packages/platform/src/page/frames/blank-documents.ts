import { randomUUID } from "node:crypto"
import { emptyDocument, type PausedRequest, type RequestAnswer } from "../navigation/interception.ts"

/** A site of the internet that no other has to do with. */
const STRANGER = `https://${randomUUID()}.invalid`

/** An IP address has no subdomains, and Chromium may write other signs in another way. */
const NAMED_HOST = /^[\w.-]*[a-z][\w-]*$/

const siteOf = (url: string): { readonly protocol: string; readonly host: string } => {
  const { protocol, hostname, host } = URL.parse(url) ?? new URL(STRANGER)
  return /^https?:$/.test(protocol) && NAMED_HOST.test(hostname) ? { protocol, host } : new URL(STRANGER)
}

interface Beginning {
  /** What the frame asks for first. */
  readonly start: string
  /** The address of the document that it gets. */
  readonly blank: string
}

/**
 * The empty documents that frames begin with. Each address holds the frame's name, which tells its target from others. One in the
 * site that the page will be in starts the process that the page then gets; no server hears of it.
 *
 * Chromium puts a new frame into one group with its partition's oldest, as if one had opened the other. In company a page never
 * goes to the passage that a link of another site names. So each frame leaves the group on the way to its first document.
 */
export class BlankDocuments {
  readonly #answers = new Map<string, ReadonlyArray<RequestAnswer>>()
  readonly #partitions = new Set<string>()
  /** The address of the partition's oldest page. */
  readonly #oldestIn: (partition: string) => string

  constructor(oldestIn: (partition: string) => string) {
    this.#oldestIn = oldestIn
  }

  beginningFor(name: string, partition: string, destination = ""): Beginning {
    const { protocol, host } = siteOf(destination)
    const blank = `${protocol}//${name}.${host}/`
    // Chromium loads it again once the frame is told to hide that it is one.
    this.#answers.set(blank, [emptyDocument(), { _tag: "Deny" }])
    if (!this.#partitions.has(partition)) {
      this.#partitions.add(partition)
      return { start: blank, blank }
    }
    // Of the site whose process the frame is in, or another one would start for this alone.
    const start = `https://from-${name}.${siteOf(this.#oldestIn(partition)).host}/`
    const headers = { location: blank, "cross-origin-opener-policy": "same-origin" }
    this.#answers.set(start, [{ _tag: "Fulfill", status: 307, headers, body: "" }])
    return { start, blank }
  }

  decide({ url }: PausedRequest): RequestAnswer | undefined {
    const [answer, ...later] = this.#answers.get(url) ?? []
    if (later.length > 0) this.#answers.set(url, later)
    else this.#answers.delete(url)
    return answer
  }
}
