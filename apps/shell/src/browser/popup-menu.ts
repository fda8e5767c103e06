/*
 * Shows one popup menu at a time and runs the entry that is picked. The drawable entries go out in
 * `browser.menu`, while the functions behind them stay here in `runs`, keyed by item. Each menu
 * gets a new id, so a choice or dismissal meant for a menu since replaced does nothing.
 */
import { MenuId } from "@ferrune/protocol"
import type { BrowserContext } from "./context.ts"
import { buildMenu } from "./menu-entries.ts"
import type { OverlayOperations } from "./operations.ts"

type PopupMenu = Pick<OverlayOperations, "showMenu" | "closeMenu" | "chooseMenuItem" | "dismissMenu">

export const makePopupMenu = (browser: BrowserContext): PopupMenu & { readonly dropMenu: () => void } => {
  let lastMenuId = 0
  let runs: ReadonlyMap<number, () => void> = new Map()

  const dropMenu = () => {
    browser.menu = null
    runs = new Map()
  }

  const closeMenu = () => {
    if (browser.menu === null) return
    dropMenu()
    if (browser.overlay?._tag === "Menu") browser.closeOverlay()
    else browser.publish()
  }

  return {
    dropMenu,
    closeMenu,
    showMenu: (label, items, x, y) => {
      const built = buildMenu(items)
      const { width, height } = browser.window.contentSize()
      browser.menu = {
        id: MenuId.make(++lastMenuId),
        label,
        x,
        y,
        viewport: { width, height },
        items: built.entries,
      }
      runs = built.runs
      // The menu of the site controls shows over them.
      if (browser.overlay?._tag === "SiteControls") browser.publish()
      else browser.openOverlay({ _tag: "Menu" })
    },
    chooseMenuItem: (menu, item) => {
      if (browser.menu?.id !== menu) return
      // Fetched before closing, which empties `runs`. The entry runs after closing, so an overlay
      // that it opens stays open.
      const run = runs.get(item)
      closeMenu()
      run?.()
    },
    dismissMenu: (menu) => {
      if (browser.menu?.id === menu) closeMenu()
    },
  }
}
