import { emptyDocument, type PausedRequest, type RequestAnswer } from "../navigation/interception.ts"

/** An IP address has no subdomains, and Chromium may write other signs in another way. */
const NAMED_HOST = /^[\w.-]*[a-z][\w-]*$/

/**
 * The empty documents that frames begin with. Each address holds the frame's name, which tells its target from others. One in the
 * site that the page will be in starts the process that the page then gets; no server hears of it.
 */
export class BlankDocuments {
  readonly #expected = new Set<string>()
  readonly #open = new Set<string>()

  addressFor(name: string, destination = ""): string {
    const { protocol = "", hostname = "", host = "" } = URL.parse(destination) ?? {}
    if (!/^https?:$/.test(protocol) || !NAMED_HOST.test(hostname)) return `about:blank#${name}`
    const address = `${protocol}//${name}.${host}/`
    this.#expected.add(address)
    return address
  }

  decide({ url }: PausedRequest): RequestAnswer | undefined {
    if (this.#expected.delete(url)) {
      this.#open.add(url)
      return emptyDocument()
    }
    // Chromium loads it again once the frame is told to hide that it is one.
    return this.#open.delete(url) ? { _tag: "Deny" } : undefined
  }
}
