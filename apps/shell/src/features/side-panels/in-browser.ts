import type { BrowserContext } from "../../core/context.ts"
import { PAGE_RADIUS } from "../../core/tabs/page/page-full-screen.ts"
import { makeSidePanels } from "./side-panels.ts"

export const sidePanelsOf = (browser: BrowserContext) =>
  makeSidePanels({
    createView: (owner) => {
      const view = browser.engine.createPageView(owner.session)
      view.setBorderRadius(PAGE_RADIUS)
      return view
    },
    runFork: browser.runFork,
    shownProfile: () => browser.profile,
    isOpen: (owner) => !browser.tearingDown() && browser.profiles.includes(owner),
    hasRoom: () => browser.overlays.shown === null && browser.fullScreenTab === null,
    openWindow: (owner, url, disposition) => browser.openWindowFrom(owner, url, disposition, false),
    openTab: (owner, url, isActive) => void browser.openTab(owner, url, isActive, "Today"),
    contextMenu: (page, request, owner) => browser.contextMenu(page, request, owner),
    frame: () => browser.panelFrame(),
    layout: () => browser.layout(),
    detach: (view) => browser.detach(view),
    publish: () => browser.publish(),
  })
