import type { TabsForExtensions } from "@ferrune/engine"
import type { ExtensionTab, Place } from "./tabs.ts"

type Places = ReadonlyMap<string, Place>

/** What the user keeps in the sidebar stays there, whatever extensions do. */
export class Pins {
  readonly #sidebar: TabsForExtensions
  readonly #places: () => Places
  /** Those that extensions pinned, and no user would miss. */
  readonly #lent = new Set<string>()

  constructor(sidebar: TabsForExtensions, places: () => Places) {
    this.#sidebar = sidebar
    this.#places = places
  }

  /** Tabs have other places than before. One that the user pins again is the user's. */
  moved(places: Places): void {
    for (const row of this.#lent) if (!places.get(row)?.isPinned) this.#lent.delete(row)
  }

  #isPinned(row: string): boolean {
    return this.#places().get(row)?.isPinned === true
  }

  isUsers({ row }: ExtensionTab): boolean {
    return row !== undefined && this.#isPinned(row.id) && !this.#lent.has(row.id)
  }

  /** For what would take a tab out of its place. */
  check(tab: ExtensionTab): void {
    if (this.isUsers(tab)) throw new Error("The user's pinned tabs stay where they are in this browser.")
  }

  set(row: string, isPinned: boolean): void {
    if (this.#isPinned(row) === isPinned) return
    this.#sidebar.pin(row, isPinned)
    if (isPinned) this.#lent.add(row)
  }

  /** A copy lies beside the tab, and is pinned where that is. */
  duplicate(row: string): string {
    const copy = this.#sidebar.duplicate(row)
    if (this.#isPinned(copy)) this.#lent.add(copy)
    return copy
  }
}
