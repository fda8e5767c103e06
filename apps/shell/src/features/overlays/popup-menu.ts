/*
 * Puts a popup menu's entries into the shared state for drawing and keeps the functions behind
 * them here, by number. Each menu gets a new id, and choosing or dismissing must name it, so a
 * late answer about an older menu does nothing. A menu is an overlay of its own, except over the
 * site controls.
 */
import type { MenuItem } from "@ferrune/engine"
import { MenuId } from "@ferrune/protocol"
import { buildMenu } from "./menu-entries.ts"
import type { Around, OverlayBasics, OverlaysState } from "./overlays.ts"

export const makePopupMenu = (state: OverlaysState, { window }: Around, { open, close }: OverlayBasics) => {
  let lastMenuId = 0
  let runs: ReadonlyMap<number, () => void> = new Map()

  const dropMenu = () => {
    state.menu = null
    runs = new Map()
  }

  const closeMenu = () => {
    if (state.menu === null) return
    dropMenu()
    if (state.shown?._tag === "Menu") close()
    else window.publish()
  }

  return {
    dropMenu,
    closeMenu,
    showMenu: (label: string, items: ReadonlyArray<MenuItem>, x: number, y: number) => {
      const built = buildMenu(items)
      const { width, height } = window.host.contentSize()
      state.menu = {
        id: MenuId.make(++lastMenuId),
        label,
        x,
        y,
        viewport: { width, height },
        items: built.entries,
      }
      runs = built.runs
      // The menu of the site controls shows over them.
      if (state.shown?._tag === "SiteControls") window.publish()
      else open({ _tag: "Menu" })
    },
    chooseMenuItem: (menu: MenuId, item: number) => {
      if (state.menu?.id !== menu) return
      // Looked up before closeMenu, which empties runs. It is called after closing, so an overlay
      // that the entry opens stays open.
      const run = runs.get(item)
      closeMenu()
      run?.()
    },
    dismissMenu: (menu: MenuId) => {
      if (state.menu?.id === menu) closeMenu()
    },
  }
}
