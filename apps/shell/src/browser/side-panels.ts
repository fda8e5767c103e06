/*
 * Keeps at most one extension page open beside the tabs for each profile, in the shared
 * `browser.sidePanels` map. Opening replaces another extension's panel, or reuses the panel if it
 * is the same extension's. A forked watcher passes the page's events on until the panel closes.
 * Layout and state are refreshed only when the panel's profile is the one shown.
 */
import { forEachEvent, type PageEvent, type PageHandlers } from "@ferrune/engine"
import { Effect } from "effect"
import { isWebLink } from "../pages/link-sites.ts"
import type { BrowserContext } from "./context.ts"
import type { SecondaryWindowOperations } from "./operations.ts"
import { PAGE_RADIUS } from "./page-full-screen.ts"
import type { ProfileRecord, SidePanelRecord } from "./records.ts"

type SidePanels = Pick<SecondaryWindowOperations, "openSidePanel" | "closeSidePanel" | "answerSidePanel">

const ICON_SIZE = 32

/** An extension's page beside the tabs, one for each profile. */
export const makeSidePanels = (browser: BrowserContext): SidePanels => {
  const describe = (owner: ProfileRecord, extension: string): Pick<SidePanelRecord, "extension" | "name" | "icon"> => {
    const { extensions } = owner.session
    // An extension without an icon gets an empty string, and one with a missing or empty name is
    // called by its id.
    const icon = extensions.icon(extension, ICON_SIZE)
    return {
      extension,
      name: extensions.list().find(({ id }) => id === extension)?.name || extension,
      icon: icon === undefined ? "" : `data:image/png;base64,${Buffer.from(icon).toString("base64")}`,
    }
  }

  const focus = (owner: ProfileRecord, panel: SidePanelRecord) => {
    // The keyboard stays where it is while an overlay or a full-screen tab is up, or while another
    // profile is shown.
    if (owner === browser.profile && browser.overlay === null && browser.fullScreenTab === null) {
      panel.view.page.focus()
    }
  }

  const showChange = (owner: ProfileRecord) => {
    if (owner !== browser.profile || browser.tearingDown()) return
    browser.layout()
    browser.publish()
  }

  const closeSidePanel = (owner: ProfileRecord) => {
    const panel = browser.sidePanels.get(owner.id)
    if (panel === undefined) return
    // Removed from the map first, so that an event raised while the page closes finds no panel and
    // doesn't close it twice.
    browser.sidePanels.delete(owner.id)
    panel.watcher.interruptUnsafe()
    browser.detach(panel.view)
    panel.view.page.close()
    showChange(owner)
  }

  /** The panel shows nothing but its extension's own pages. */
  const handlersOf = (owner: ProfileRecord, extension: string): PageHandlers => ({
    navigate: (url) => {
      // The slash after the id matters: without it, `abc` would also admit the pages of an
      // extension called `abcd`.
      if (url.startsWith(`chrome-extension://${extension}/`)) return "Allow"
      // Web links become tabs, selected only if the owner is the profile shown. Other addresses
      // are just denied.
      if (isWebLink(url)) browser.openTab(owner, url, owner === browser.profile, "Today")
      return "Deny"
    },
    openWindow: (url, disposition) => browser.openWindowFrom(owner, url, disposition, false),
  })

  const makePanel = (owner: ProfileRecord, extension: string): SidePanelRecord => {
    const view = browser.engine.createPageView(owner.session)
    const { page } = view
    view.setBorderRadius(PAGE_RADIUS)
    page.handle(handlersOf(owner, extension))
    const hear = (event: PageEvent) => {
      // Compares views and not extensions, as the same extension may have been closed and opened
      // again with a new view.
      if (browser.sidePanels.get(owner.id)?.view !== view) return
      if (event._tag === "ContextMenu") browser.contextMenu(page, event.request, owner)
      if (event._tag === "Destroyed") closeSidePanel(owner)
    }
    const watcher = browser.runFork(
      forEachEvent(page.events, (event) => Effect.sync(() => hear(event)), "A side panel's event"),
    )
    return { ...describe(owner, extension), view, watcher }
  }

  const load = ({ view }: SidePanelRecord, url: string) => {
    // Loading the address that is already open would restart the extension's page and lose its
    // state.
    if (view.page.url() !== url) view.page.load(url)
  }

  const openSidePanel: SidePanels["openSidePanel"] = (owner, extension, url) => {
    if (browser.tearingDown() || !browser.profiles.includes(owner) || !owner.session.extensions.has(extension)) return
    const open = browser.sidePanels.get(owner.id)
    if (open?.extension === extension) {
      load(open, url)
      focus(owner, open)
      return
    }
    closeSidePanel(owner)
    const panel = makePanel(owner, extension)
    // Registered before loading, because `hear` ignores events of a view that isn't the owner's
    // current panel.
    browser.sidePanels.set(owner.id, panel)
    panel.view.page.load(url)
    showChange(owner)
    focus(owner, panel)
  }

  return {
    openSidePanel,
    closeSidePanel,
    answerSidePanel: (owner, request) => {
      const open = browser.sidePanels.get(owner.id)
      // True only for the asking extension, so one extension can't close or navigate another's
      // panel. A toggle while another's panel is open replaces it.
      const isOpen = open?.extension === request.extension
      if (request._tag === "Open" || (request._tag === "Toggle" && !isOpen)) {
        openSidePanel(owner, request.extension, request.url)
      } else if (request._tag === "Navigate") {
        if (isOpen) load(open, request.url)
      } else if (isOpen) closeSidePanel(owner)
    },
  }
}
