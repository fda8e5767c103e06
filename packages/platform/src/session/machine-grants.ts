import type { Protocol } from "devtools-protocol"
import type { Chromium } from "../chromium/chromium.ts"
import { unlessGone } from "../page/answers.ts"
import type { PageFrame } from "../page/frames/frame-tree.ts"
import type { NativePage } from "../page/page.ts"
import type { Pages } from "../page/pages.ts"
import { askerOf, originOf, type Permissions } from "./askers.ts"
import { hasCookies, letUseCookies } from "./frame-cookies.ts"

/** Chromium's descriptors for each permission that pages ask for. */
const DESCRIPTORS: Readonly<Record<string, ReadonlyArray<Protocol.Browser.PermissionDescriptor>>> = {
  midi: [{ name: "midi" }, { name: "midi", sysex: true }],
  "local-fonts": [{ name: "local-fonts" }],
  "window-management": [{ name: "window-management" }],
  "idle-detection": [{ name: "idle-detection" }],
  "storage-access": [{ name: "storage-access" }],
  // Chromium asks about each look at it.
  "clipboard-read": [],
  "local-network-access": [{ name: "local-network-access" }, { name: "local-network" }, { name: "loopback-network" }],
}

interface Grant {
  readonly permission: string
  /** The site that may, and the one whose page it is in. */
  readonly origin: string
  readonly top: string
}

const topOf = ({ frame }: NativePage): string => originOf(frame?.tree.main.url ?? "")

/**
 * What sites may do with this machine. Chromium can only allow a site in all partitions at once, which is bearable here: the
 * machine is the same in each of them. No site is allowed for longer than a page is open that its user allowed it in.
 */
export class MachineGrants {
  readonly #chromium: Chromium
  readonly #pages: Pages
  readonly #permissions: Permissions
  readonly #grants = new Map<string, Grant>()

  constructor(chromium: Chromium, pages: Pages, permissions: Permissions) {
    this.#chromium = chromium
    this.#pages = pages
    this.#permissions = permissions
    chromium.on("restarted", () => this.#grants.clear())
    // A page may ask for something with its first line.
    pages.interception.add(({ frameId, url }) => {
      const page = pages.ofFrame(frameId)
      if (page?.frame?.targetId === frameId) this.#allowHeld(page, originOf(url))
      return undefined
    })
    pages.on("framed", ({ page, frame }) => {
      frame.tree.on("navigated", ({ frame: inner }) => {
        if (inner !== frame.tree.main) return
        this.#allowHeld(page, topOf(page))
        this.#withdraw()
      })
      void frame.session.closed.then(() => this.#withdraw())
    })
  }

  async request(page: NativePage, frame: PageFrame, permission: string): Promise<boolean> {
    if (!Object.hasOwn(DESCRIPTORS, permission)) return false
    const asker = askerOf(page, frame)
    const top = topOf(page)
    if (permission === "storage-access" && !(await hasCookies(page, asker.url))) return false
    if (!(await this.#permissions.ask({ ...asker, permission })) || topOf(page) !== top) return false
    await this.#allow({ permission, origin: originOf(asker.url), top })
    return true
  }

  /** The user has thought again. */
  review(): void {
    for (const page of this.#pages.all) this.#allowHeld(page, topOf(page))
    this.#withdraw()
  }

  /** Takes back what no open page holds any more. */
  #withdraw(): void {
    for (const [key, grant] of this.#grants) {
      if (this.#pages.all.some((page) => topOf(page) === grant.top && this.#holds(page, grant))) continue
      this.#grants.delete(key)
      void this.#set(grant, "denied")
    }
  }

  #holds(page: NativePage, { permission, origin }: Pick<Grant, "permission" | "origin">): boolean {
    return this.#permissions.holds({ page, permission, url: origin })
  }

  #allowHeld(page: NativePage, origin: string): void {
    for (const permission of Object.keys(DESCRIPTORS))
      if (this.#holds(page, { permission, origin })) void this.#allow({ permission, origin, top: origin })
  }

  async #allow(grant: Grant): Promise<void> {
    const key = JSON.stringify([grant.permission, grant.origin, grant.top])
    if (this.#grants.has(key)) return
    this.#grants.set(key, grant)
    await this.#set(grant, "granted")
  }

  async #set({ permission, origin, top }: Grant, setting: Protocol.Browser.PermissionSetting): Promise<void> {
    const { devtools } = this.#chromium
    if (permission === "storage-access") {
      const grants = [...this.#grants.values()]
      await unlessGone(
        letUseCookies(
          devtools,
          grants.filter((grant) => grant.permission === permission),
        ),
      )
    }
    // An older Chromium doesn't know each of them.
    const set = (descriptor: Protocol.Browser.PermissionDescriptor) =>
      unlessGone(
        devtools.browser.send("Browser.setPermission", {
          permission: descriptor,
          setting,
          origin: top,
          embeddedOrigin: origin,
        }),
      )
    await Promise.all((DESCRIPTORS[permission] ?? []).map(set))
  }
}
