/*
 * Wraps the browser's cores in small functions and hands them to makeSidePanels as one object.
 * Whatever changes while the browser runs, such as the shown profile, the overlay or the
 * full-screen tab, is read inside a function, so that a call sees the state of its own moment.
 * Only runFork is passed on as it is.
 */
import type { Cores } from "../../core/cores.ts"
import { PAGE_RADIUS } from "../../core/tabs/page/page-full-screen.ts"
import { makeSidePanels } from "./side-panels.ts"

export const sidePanelsOf = (
  browser: Pick<Cores, "commands" | "engine" | "overlays" | "profiles" | "runFork" | "tabs" | "window">,
) =>
  makeSidePanels({
    createView: (owner) => {
      const view = browser.engine.createPageView(owner.session)
      view.setBorderRadius(PAGE_RADIUS)
      return view
    },
    runFork: browser.runFork,
    shownProfile: () => browser.profiles.shown,
    isOpen: (owner) => !browser.window.tearingDown() && browser.profiles.all.includes(owner),
    hasRoom: () => browser.overlays.shown === null && browser.tabs.fullScreenTab === null,
    openWindow: (owner, url, disposition) => browser.tabs.openWindowFrom(owner, url, disposition, false),
    openTab: (owner, url, isActive) => void browser.tabs.open(owner, url, isActive, "Today"),
    contextMenu: (page, request, owner) => browser.commands.contextMenu(page, request, owner),
    frame: () => browser.window.panelFrame(),
    layout: () => browser.window.layout(),
    detach: (view) => browser.window.detach(view),
    publish: () => browser.window.publish(),
  })
