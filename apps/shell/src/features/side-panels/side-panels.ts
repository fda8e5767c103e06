/*
 * Keeps one side panel for each profile in a map and changes it as extensions ask. Requests from
 * the session's stream pass through answer, which opens, navigates or closes; open builds a view
 * and close takes it down, and both end in show when the window has to follow. Panels of profiles
 * in the background stay in the map without touching the window. The published state and the view
 * on show are derived from the same map, so it must be changed before the window is told to lay
 * out or publish.
 */
import {
  forEachEvent,
  type Page,
  type PageEvent,
  type SidePanelRequest,
  type Verdict,
  type View,
} from "@ferrune/engine"
import { Effect, type Fiber, Scope, type Stream } from "effect"
import type { Cores } from "../../core/cores.ts"
import type { Feature } from "../../core/feature.ts"
import type { ProfileRecord } from "../../core/state/records.ts"
import { PAGE_RADIUS } from "../../core/tabs/page/page-full-screen.ts"

interface OpenPanel {
  readonly extension: string
  readonly view: View
  /**
   * Listens to the page's events; close interrupts it together with taking the view down.
   */
  readonly watcher: Fiber.Fiber<unknown, unknown>
}

const ICON_SIZE = 32

/** The pages that extensions show beside the tabs, at most one for each profile. */
export const makeSidePanels = (
  browser: Pick<Cores, "commands" | "engine" | "overlays" | "profiles" | "runFork" | "tabs" | "window">,
) => {
  // Only open adds here and only close removes. As open closes a panel of another extension first,
  // no view is overwritten while it is still attached.
  const panels = new Map<ProfileRecord, OpenPanel>()
  const isShown = (owner: ProfileRecord) => owner === browser.profiles.shown
  // False once the window is being torn down or the profile has left the list, when there is
  // nothing left to lay out or publish for it.
  const isOpen = (owner: ProfileRecord) => !browser.window.tearingDown() && browser.profiles.all.includes(owner)
  /** Whether a page may take the keyboard: nothing lies over the window, and no page fills it. */
  const hasRoom = () => browser.overlays.shown === null && browser.tabs.fullScreenTab === null

  // Brings the window up to date after the map has changed. A profile in the background has
  // nothing on the window, so it causes no layout and its page can't take the keyboard from the
  // shown one.
  const show = (owner: ProfileRecord, page?: Page) => {
    if (!isShown(owner)) return
    browser.window.layout()
    browser.window.publish()
    if (page && hasRoom()) page.focus()
  }

  const close = (owner: ProfileRecord) => {
    const panel = panels.get(owner)
    if (panel === undefined) return
    // Removed first, so that a Destroyed event caused by closing the page no longer finds this
    // view in the map and doesn't close it a second time.
    panels.delete(owner)
    panel.watcher.interruptUnsafe()
    browser.window.detach(panel.view)
    // The page may be gone already, since its own Destroyed event also leads here.
    if (!panel.view.page.isDestroyed()) panel.view.page.close()
    if (isOpen(owner)) show(owner)
  }

  /** It shows its own extension's pages; what leads to the web becomes a tab. */
  const mayGo = (owner: ProfileRecord, origin: string, url: string): Verdict => {
    if (url.startsWith(`${origin}/`)) return "Allow"
    // The tab comes to the front only if its profile is shown. Other schemes, such as another
    // extension's pages, are denied without a tab.
    if (/^https?:/.test(url)) browser.tabs.open(owner, url, isShown(owner), "Today")
    return "Deny"
  }

  const create = (owner: ProfileRecord, extension: string, url: string): OpenPanel => {
    const view = browser.engine.createPageView(owner.session)
    view.setBorderRadius(PAGE_RADIUS)
    const { page } = view
    const origin = /^[a-z-]+:\/\/[^/]+/.exec(url)?.[0] ?? url
    page.handle({
      navigate: (target) => mayGo(owner, origin, target),
      openWindow: (target, disposition) => browser.tabs.openWindowFrom(owner, target, disposition, false),
    })
    const hear = (event: PageEvent) => {
      if (event._tag === "ContextMenu") browser.commands.contextMenu(page, event.request, owner)
      // The view is compared because a late event from a replaced page must not close its
      // successor.
      if (event._tag === "Destroyed" && panels.get(owner)?.view === view) close(owner)
    }
    const watcher = browser.runFork(
      forEachEvent(page.events, (event) => Effect.sync(() => hear(event)), "A side panel's event"),
    )
    return { extension, view, watcher }
  }

  const open = (owner: ProfileRecord, extension: string, url: string) => {
    if (!isOpen(owner) || !owner.session.extensions.has(extension)) return
    const known = panels.get(owner)
    if (known?.extension === extension) {
      // The same address isn't loaded again, so a repeated Open only brings the focus back and the
      // page keeps what it holds.
      if (known.view.page.url() !== url) known.view.page.load(url)
      if (isShown(owner) && hasRoom()) known.view.page.focus()
      return
    }
    close(owner)
    const panel = create(owner, extension, url)
    // Entered before the load and before show, since both the published state and the Destroyed
    // check look the panel up in the map.
    panels.set(owner, panel)
    panel.view.page.load(url)
    show(owner, panel.view.page)
  }

  const answer = (owner: ProfileRecord, request: SidePanelRequest) => {
    const known = panels.get(owner)
    // Also false when no panel is open, so a Toggle then opens one and a Close does nothing.
    const isOwn = known?.extension === request.extension
    switch (request._tag) {
      case "Toggle":
        return isOwn ? close(owner) : open(owner, request.extension, request.url)
      case "Open":
        return open(owner, request.extension, request.url)
      case "Navigate":
        // Navigate never opens a panel and doesn't move the focus.
        if (isOwn && known.view.page.url() !== request.url) known.view.page.load(request.url)
        return
      case "Close":
        return isOwn ? close(owner) : undefined
    }
  }

  const closeIfGone = (owner: ProfileRecord) => {
    const panel = panels.get(owner)
    if (panel && !owner.session.extensions.has(panel.extension)) close(owner)
  }

  const published = (owner: ProfileRecord) => {
    const extension = panels.get(owner)?.extension
    if (extension === undefined) return { sidePanel: null }
    const { extensions } = owner.session
    // An extension that is no longer in the list goes by its id.
    const name = extensions.list().find(({ id }) => id === extension)?.name ?? extension
    const icon = extensions.icon(extension, ICON_SIZE)
    const address = icon ? `data:image/png;base64,${Buffer.from(icon).toString("base64")}` : ""
    return { sidePanel: { extension, name, icon: address, frame: browser.window.panelFrame() } }
  }

  return {
    /** The shown profile's panel. */
    view: () => panels.get(browser.profiles.shown)?.view,
    commands: { CloseSidePanel: () => close(browser.profiles.shown) },
    profileState: published,
    state: () => published(browser.profiles.shown),
    startProfile: Effect.fnUntraced(function* (owner: ProfileRecord) {
      const { extensions } = owner.session
      // Forks into the profile's scope, so that listening ends with the profile. Starting at once
      // means that the stream is already being read when startProfile goes on.
      const follow = <Event>(events: Stream.Stream<Event>, run: (event: Event) => void) =>
        Effect.forkIn(
          forEachEvent(events, (event) => Effect.sync(() => run(event)), "A side panel's request"),
          owner.scope,
          { startImmediately: true },
        )
      yield* follow(extensions.sidePanels, (request) => answer(owner, request))
      yield* follow(extensions.changes, () => closeIfGone(owner))
      // The finalizer is given the profile's scope and not the caller's, so the panel closes when
      // the profile ends, not when startProfile returns.
      yield* Effect.addFinalizer(() => Effect.sync(() => close(owner))).pipe(
        Effect.provideService(Scope.Scope, owner.scope),
      )
    }),
  } satisfies Feature & Record<string, unknown>
}
