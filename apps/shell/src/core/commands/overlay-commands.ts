/*
 * Hands the interface's requests for overlays and menus to the part of the browser that carries
 * them out, and keeps no state of its own. Menus for tabs, sites and folders are built by
 * browser.commands, while the choice made in a menu goes back to the overlays.
 */
import type { Cores } from "../cores.ts"
import type { Handlers } from "./handlers.ts"

/** What covers the window, and the menus. */
export const overlayCommands = (browser: Cores) =>
  ({
    OpenPalette: ({ mode }) => browser.overlays.openPalette(mode),
    OpenDownloads: ({ anchor, expanded }) => browser.overlays.openDownloads(anchor, expanded),
    OpenSiteControls: ({ anchor }) => browser.overlays.openSiteControls(anchor),
    FindInPage: ({ text, forward }) => {
      // While there is a peek, the search goes to its page and not to the tabs.
      const { peek } = browser.window
      if (peek) browser.window.findInOwnPage(peek, text, forward)
      else browser.tabs.findInPage(text, forward)
    },
    CloseOverlay: () => browser.window.closeTop(),
    FinishedOverlayExit: () => browser.overlays.finishExit(),
    ShowNewMenu: ({ anchor }) => browser.overlays.toggle({ _tag: "NewMenu", anchor }),
    ShowTabMenu: ({ id, x, y }) => browser.commands.tabMenu(id, x, y),
    ShowSiteMenu: ({ x, y }) => browser.commands.siteMenu(x, y),
    ShowFolderMenu: ({ id, x, y }) => browser.commands.folderMenu(id, x, y),
    ChooseMenuItem: ({ menu, item }) => browser.overlays.chooseMenuItem(menu, item),
    DismissMenu: ({ menu }) => browser.overlays.dismissMenu(menu),
  }) satisfies Partial<Handlers>
