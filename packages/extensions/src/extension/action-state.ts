import type { Icon, Manifest } from "../shared/manifest.ts"

export interface ActionLook {
  readonly title?: string
  readonly badge?: string
  readonly badgeColor?: string
  readonly textColor?: string
  readonly popup?: string
  readonly isEnabled?: boolean
  /** A file of the extension, or a PNG picture as base64 text. */
  readonly icon?: { readonly path: Icon } | { readonly picture: string }
}

const NO_PAGE = -1

/** Those of `declarativeContent` and of `declarativeNetRequest`. */
export type RuleKind = "Pages" | "Requests"

/**
 * What a toolbar button looks like: in general, and on single pages. The extension reads only what it set itself: what its rules
 * make of the button tells of the page.
 */
export class ActionState {
  readonly #general: ActionLook
  #own: ActionLook = {}
  readonly #pages = new Map<number, ActionLook>()
  readonly #ruled = { Pages: new Map<number, ActionLook>(), Requests: new Map<number, ActionLook>() }
  /** Grows with each change of an icon, which has no other way to be told from the one before. */
  iconChanges = 0

  constructor(title: string, action: Manifest["action"]) {
    this.#general = { title, badge: "", popup: action?.default_popup ?? "", isEnabled: true }
  }

  /** As the extension set it. */
  set(page = NO_PAGE): ActionLook {
    return { ...this.#general, ...this.#own, ...this.#pages.get(page) }
  }

  /** As the user sees it. */
  shown(page = NO_PAGE): ActionLook {
    const { Pages, Requests } = this.#ruled
    return { ...this.#general, ...this.#own, ...Pages.get(page), ...Requests.get(page), ...this.#pages.get(page) }
  }

  change(page: number | undefined, look: ActionLook): void {
    if (look.icon) this.iconChanges++
    if (page === undefined) this.#own = { ...this.#own, ...look }
    else this.#pages.set(page, { ...this.#pages.get(page), ...look })
  }

  /** What rules of one kind now make of it on a page. */
  rule(kind: RuleKind, page: number, look: ActionLook): void {
    if (look.icon !== this.#ruled[kind].get(page)?.icon) this.iconChanges++
    this.#ruled[kind].set(page, look)
  }

  /** A page that shows something new starts again with the general look. */
  forget(page: number): void {
    for (const looks of [this.#pages, this.#ruled.Pages, this.#ruled.Requests]) looks.delete(page)
  }
}
