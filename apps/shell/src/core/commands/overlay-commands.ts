import type { BrowserContext } from "../context.ts"
import type { Handlers } from "./handlers.ts"

/** What covers the window, and the menus. */
export const overlayCommands = (browser: BrowserContext) =>
  ({
    OpenPalette: ({ mode }) => browser.overlays.openPalette(mode),
    OpenDownloads: ({ anchor, expanded }) => browser.overlays.openDownloads(anchor, expanded),
    OpenSiteControls: ({ anchor }) => browser.overlays.openSiteControls(anchor),
    FindInPage: ({ text, forward }) => browser.findInPage(text, forward),
    CloseOverlay: () => browser.overlays.close(),
    FinishedOverlayExit: () => browser.overlays.finishExit(),
    ShowNewMenu: ({ anchor }) => browser.overlays.toggle({ _tag: "NewMenu", anchor }),
    ShowTabMenu: ({ id, x, y }) => browser.tabMenu(id, x, y),
    ShowSiteMenu: ({ x, y }) => browser.siteMenu(x, y),
    ShowFolderMenu: ({ id, x, y }) => browser.folderMenu(id, x, y),
    ChooseMenuItem: ({ menu, item }) => browser.overlays.chooseMenuItem(menu, item),
    DismissMenu: ({ menu }) => browser.overlays.dismissMenu(menu),
  }) satisfies Partial<Handlers>
