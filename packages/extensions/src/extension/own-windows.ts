import { MAIN_WINDOW } from "./window-id.ts"

interface OwnWindow {
  readonly type: "normal" | "popup"
  readonly tabs: ReadonlyArray<number>
}

/**
 * What an extension opened as windows: tabs in the browser's window, each time under a number of their own. So it neither sizes
 * nor closes the browser's window in their place, and hears when they are gone.
 */
export class OwnWindows {
  readonly #windows = new Map<number, OwnWindow>()
  #lastId = MAIN_WINDOW

  add(window: OwnWindow): number {
    this.#windows.set(++this.#lastId, window)
    return this.#lastId
  }

  get(id: number): OwnWindow | undefined {
    return this.#windows.get(id)
  }

  get ids(): ReadonlyArray<number> {
    return [...this.#windows.keys()]
  }

  get tabs(): ReadonlyArray<number> {
    return [...this.#windows.values()].flatMap(({ tabs }) => tabs)
  }

  /** The window in which the extension finds the tab. */
  of(tab: number | undefined): number {
    return this.ids.find((id) => tab !== undefined && this.#windows.get(id)?.tabs.includes(tab)) ?? MAIN_WINDOW
  }

  /** True when the window that it left is gone with it. */
  move(tab: number, to: number): boolean {
    const isLast = this.lose(tab)
    const window = this.#windows.get(to)
    if (window) this.#windows.set(to, { ...window, tabs: [...window.tabs, tab] })
    return isLast
  }

  /** The tab is closed. True when its window is gone with it. */
  lose(tab: number): boolean {
    const id = this.of(tab)
    const window = this.#windows.get(id)
    if (window === undefined) return false
    const tabs = window.tabs.filter((other) => other !== tab)
    if (tabs.length > 0) this.#windows.set(id, { ...window, tabs })
    else this.#windows.delete(id)
    return tabs.length === 0
  }
}
