/*
 * Maps commands about overlays and menus to calls on the browser context, unpacking each message
 * into plain arguments. No state is kept here, so the operation that is called decides whether
 * something opens, closes or is ignored.
 */
import type { BrowserContext } from "../context.ts"
import type { Handlers } from "./handlers.ts"

/** What covers the window, and the menus. */
export const overlayCommands = (browser: BrowserContext) =>
  ({
    OpenPalette: ({ mode }) => browser.openPalette(mode),
    OpenDownloads: ({ anchor, expanded }) => browser.openDownloads(anchor, expanded),
    OpenSiteControls: ({ anchor }) => browser.openSiteControls(anchor),
    FindInPage: ({ text, forward }) => browser.findInPage(text, forward),
    CloseOverlay: () => browser.closeOverlay(),
    FinishedOverlayExit: () => browser.finishOverlayExit(),
    StartedIntro: () => browser.startedIntro(),
    // Sending this again while the menu is up closes it, because toggleOverlay compares only the
    // tag and not the anchor.
    ShowNewMenu: ({ anchor }) => browser.toggleOverlay({ _tag: "NewMenu", anchor }),
    ShowTabMenu: ({ id, x, y }) => browser.tabMenu(id, x, y),
    ShowSiteMenu: ({ x, y }) => browser.siteMenu(x, y),
    ShowFolderMenu: ({ id, x, y }) => browser.folderMenu(id, x, y),
    ChooseMenuItem: ({ menu, item }) => browser.chooseMenuItem(menu, item),
    DismissMenu: ({ menu }) => browser.dismissMenu(menu),
  }) satisfies Partial<Handlers>
