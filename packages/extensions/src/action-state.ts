import type { Icon, Manifest } from "./shared/manifest.ts"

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

/** What a toolbar button looks like: in general, and on single pages. */
export class ActionState {
  readonly #general: ActionLook
  #own: ActionLook = {}
  readonly #pages = new Map<number, ActionLook>()
  /** Grows with each change of an icon, which has no other way to be told from the one before. */
  iconChanges = 0

  constructor(title: string, action: Manifest["action"]) {
    this.#general = { title, badge: "", popup: action?.default_popup ?? "", isEnabled: true }
  }

  on(page?: number): ActionLook {
    return { ...this.#general, ...this.#own, ...(page === undefined ? {} : this.#pages.get(page)) }
  }

  change(page: number | undefined, look: ActionLook): void {
    if (look.icon) this.iconChanges++
    if (page === undefined) this.#own = { ...this.#own, ...look }
    else this.#pages.set(page, { ...this.#pages.get(page), ...look })
  }

  /** A page that shows something new starts again with the general look. */
  forget(page: number): void {
    this.#pages.delete(page)
  }
}
