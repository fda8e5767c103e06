import {
  type ContextMenuRequest,
  type Disposition,
  forEachEvent,
  type Page,
  type PageEvent,
  type SidePanelRequest,
  type Verdict,
  type View,
} from "@ferrune/engine"
import type { Rect } from "@ferrune/protocol"
import { Effect, type Fiber, Scope, type Stream } from "effect"
import type { Feature } from "../../core/feature.ts"
import type { ProfileRecord } from "../../core/state/records.ts"

interface SidePanelsOptions {
  readonly createView: (owner: ProfileRecord) => View
  readonly runFork: <Value, Failure>(task: Effect.Effect<Value, Failure>) => Fiber.Fiber<Value, Failure>
  readonly shownProfile: () => ProfileRecord
  readonly isOpen: (owner: ProfileRecord) => boolean
  /** Whether a page may take the keyboard: nothing lies over the window, and no page fills it. */
  readonly hasRoom: () => boolean
  readonly openWindow: (owner: ProfileRecord, url: string, disposition: Disposition) => Verdict
  readonly openTab: (owner: ProfileRecord, url: string, isActive: boolean) => void
  readonly contextMenu: (page: Page, request: ContextMenuRequest, owner: ProfileRecord) => void
  readonly frame: () => Rect
  readonly layout: () => void
  readonly detach: (view: View) => void
  readonly publish: () => void
}

interface OpenPanel {
  readonly extension: string
  readonly view: View
  readonly watcher: Fiber.Fiber<unknown, unknown>
}

const ICON_SIZE = 32

/** The pages that extensions show beside the tabs, at most one for each profile. */
export const makeSidePanels = (options: SidePanelsOptions) => {
  const panels = new Map<ProfileRecord, OpenPanel>()
  const isShown = (owner: ProfileRecord) => owner === options.shownProfile()

  const show = (owner: ProfileRecord, page?: Page) => {
    if (!isShown(owner)) return
    options.layout()
    options.publish()
    if (page && options.hasRoom()) page.focus()
  }

  const close = (owner: ProfileRecord) => {
    const panel = panels.get(owner)
    if (panel === undefined) return
    panels.delete(owner)
    panel.watcher.interruptUnsafe()
    options.detach(panel.view)
    if (!panel.view.page.isDestroyed()) panel.view.page.close()
    if (options.isOpen(owner)) show(owner)
  }

  /** It shows its own extension's pages; what leads to the web becomes a tab. */
  const mayGo = (owner: ProfileRecord, origin: string, url: string): Verdict => {
    if (url.startsWith(`${origin}/`)) return "Allow"
    if (/^https?:/.test(url)) options.openTab(owner, url, isShown(owner))
    return "Deny"
  }

  const create = (owner: ProfileRecord, extension: string, url: string): OpenPanel => {
    const view = options.createView(owner)
    const { page } = view
    const origin = /^[a-z-]+:\/\/[^/]+/.exec(url)?.[0] ?? url
    page.handle({
      navigate: (target) => mayGo(owner, origin, target),
      openWindow: (target, disposition) => options.openWindow(owner, target, disposition),
    })
    const hear = (event: PageEvent) => {
      if (event._tag === "ContextMenu") options.contextMenu(page, event.request, owner)
      if (event._tag === "Destroyed" && panels.get(owner)?.view === view) close(owner)
    }
    const watcher = options.runFork(
      forEachEvent(page.events, (event) => Effect.sync(() => hear(event)), "A side panel's event"),
    )
    return { extension, view, watcher }
  }

  const open = (owner: ProfileRecord, extension: string, url: string) => {
    if (!options.isOpen(owner) || !owner.session.extensions.has(extension)) return
    const known = panels.get(owner)
    if (known?.extension === extension) {
      if (known.view.page.url() !== url) known.view.page.load(url)
      if (isShown(owner) && options.hasRoom()) known.view.page.focus()
      return
    }
    close(owner)
    const panel = create(owner, extension, url)
    panels.set(owner, panel)
    panel.view.page.load(url)
    show(owner, panel.view.page)
  }

  const answer = (owner: ProfileRecord, request: SidePanelRequest) => {
    const known = panels.get(owner)
    const isOwn = known?.extension === request.extension
    switch (request._tag) {
      case "Toggle":
        return isOwn ? close(owner) : open(owner, request.extension, request.url)
      case "Open":
        return open(owner, request.extension, request.url)
      case "Navigate":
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
    const name = extensions.list().find(({ id }) => id === extension)?.name ?? extension
    const icon = extensions.icon(extension, ICON_SIZE)
    const address = icon ? `data:image/png;base64,${Buffer.from(icon).toString("base64")}` : ""
    return { sidePanel: { extension, name, icon: address, frame: options.frame() } }
  }

  return {
    /** The shown profile's panel. */
    view: () => panels.get(options.shownProfile())?.view,
    commands: { CloseSidePanel: () => close(options.shownProfile()) },
    profileState: published,
    state: () => published(options.shownProfile()),
    startProfile: Effect.fnUntraced(function* (owner: ProfileRecord) {
      const { extensions } = owner.session
      const follow = <Event>(events: Stream.Stream<Event>, run: (event: Event) => void) =>
        Effect.forkIn(
          forEachEvent(events, (event) => Effect.sync(() => run(event)), "A side panel's request"),
          owner.scope,
          { startImmediately: true },
        )
      yield* follow(extensions.sidePanels, (request) => answer(owner, request))
      yield* follow(extensions.changes, () => closeIfGone(owner))
      yield* Effect.addFinalizer(() => Effect.sync(() => close(owner))).pipe(
        Effect.provideService(Scope.Scope, owner.scope),
      )
    }),
  } satisfies Feature & Record<string, unknown>
}
