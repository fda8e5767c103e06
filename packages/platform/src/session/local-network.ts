import { setTimeout as wait } from "node:timers/promises"
import type { PageFrame } from "../page/frames/frame-tree.ts"
import type { NativePage } from "../page/page.ts"
import { LOCAL_HOST } from "../shared/local-host.ts"
import type { MachineGrants } from "./machine-grants.ts"

/** Chromium and the page tell of the same failure, in any order. */
const TOLD_WITHIN_MS = 500
const PAUSE_MS = 20
const MAX_REFUSED = 50

const hostOf = (url: string): string => URL.parse(url)?.hostname ?? ""

/** Pages of the internet reach this machine and the local network once their user agrees. */
export class LocalNetwork {
  readonly #grants: MachineGrants
  /** What the user says to each request that Chromium has just refused. */
  readonly #refused = new WeakMap<object, Map<string, Promise<boolean>>>()

  constructor(grants: MachineGrants) {
    this.#grants = grants
  }

  /** Chromium has refused the page's own document a request. */
  refuse(page: NativePage, url: string): void {
    const main = page.frame?.tree.main
    // Of a socket Chromium doesn't say why it failed.
    if (!main || (/^wss?:/.test(url) && (!LOCAL_HOST.test(hostOf(url)) || LOCAL_HOST.test(hostOf(main.url))))) return
    const refused = this.#refusedIn(main)
    if (refused.has(url) || refused.size === MAX_REFUSED) return
    const answer = this.#grants.request(page, main, "local-network-access")
    refused.set(url, answer)
    void answer.then(() => wait(TOLD_WITHIN_MS)).then(() => refused.delete(url))
  }

  /** Whether a request of the page that failed may go out again. */
  async mayRepeat(page: NativePage, frame: PageFrame, url: string): Promise<boolean> {
    if (frame !== page.frame?.tree.main) return false
    const refused = this.#refusedIn(frame)
    for (let waited = 0; !refused.has(url) && waited < TOLD_WITHIN_MS; waited += PAUSE_MS) await wait(PAUSE_MS)
    return refused.get(url) ?? false
  }

  /** Each document starts anew. */
  #refusedIn({ document }: PageFrame): Map<string, Promise<boolean>> {
    const refused = this.#refused.get(document) ?? new Map()
    this.#refused.set(document, refused)
    return refused
  }
}
