import { join } from "node:path"
import {
  type ExtensionApproval,
  ExtensionInstallFailed,
  type MenuItem,
  ScriptFailed,
  type SessionExtensions,
  type SessionHandlers,
  type SessionOptions,
} from "@ferrune/engine"
import { Installer, type LoadedExtension, type PartitionExtensions, type ShownItem } from "@ferrune/extensions"
import type { NativePage, NativeSession } from "@ferrune/platform"
import { DEFAULT_PROFILE_ID } from "@ferrune/protocol"
import { Effect, Queue, Stream } from "effect"
import type { ChromiumPlatform } from "../chromium/chromium-platform.ts"
import { pages } from "../chromium/natives.ts"
import { pageOf } from "../chromium/pages.ts"
import type { RunAnswer } from "../chromium/session-hooks.ts"
import { actionPopupOf } from "./action-popup.ts"
import { addedRights } from "./added-rights.ts"
import { extensionProvider } from "./provider.ts"
import { readSidePanels, saveSidePanels } from "./saved-side-panels.ts"
import { signOf } from "./toolbar.ts"

const ICON_SIZE = 32
const UPDATE_FIRST = "30 seconds"
const UPDATE_EVERY = "5 hours"

/** One listener's share of what happens. */
const streamOf = <Value>(listen: (tell: (value: Value) => void) => () => void): Stream.Stream<Value> =>
  Stream.callback<Value>((queue) =>
    Effect.acquireRelease(
      Effect.sync(() => listen((value) => void Queue.offerUnsafe(queue, value))),
      (stop) => Effect.sync(stop),
    ),
  )

const menuItemOf = ({ item, label, items, run }: ShownItem): MenuItem => {
  const enabled = item.enabled !== false
  if (item.type === "separator") return { _tag: "Separator" }
  if (items.length > 0) return { _tag: "Submenu", label, enabled, items: items.map(menuItemOf) }
  const isCheck = item.type === "checkbox" || item.type === "radio"
  return { _tag: "Action", label, enabled, run, ...(isCheck ? { checked: item.checked === true } : {}) }
}

/** Several items of one extension stand together under its name. Its icon tells whose they are. */
const grouped = (
  { name }: LoadedExtension,
  items: ReadonlyArray<MenuItem>,
  icon: Uint8Array | undefined,
): ReadonlyArray<MenuItem> => {
  if (items.length > 1) return [{ _tag: "Submenu", label: name, items, icon }]
  return items.map((item) => (item._tag === "Action" || item._tag === "Submenu" ? { ...item, icon } : item))
}

/** The extensions of a profile, for as long as its session lives. */
export const makeSessionExtensions = Effect.fn("makeSessionExtensions")(function* (
  { application, chromium, extensions: all, pages: allPages, sessions, store }: ChromiumPlatform["Service"],
  native: NativeSession,
  options: SessionOptions,
  { extensions: handlers }: SessionHandlers,
  run: RunAnswer,
) {
  const folder = options.extensionsPath ?? join(application.path("userData"), "Extensions")
  const panels = options.storage === "Memory" ? undefined : join(folder, "side-panels.json")
  const askToInstall = (approval: ExtensionApproval) => run(handlers.approveInstall(approval))
  const nativePage = (page: Parameters<SessionExtensions["tabAdded"]>[0]) => pages.nativeOf(page) as NativePage

  const partition: PartitionExtensions = all.open({
    session: native,
    folder,
    keepsIds: options.profile === DEFAULT_PROFILE_ID,
    locale: Intl.DateTimeFormat().resolvedOptions().locale,
    handlers: {
      createTab: (url, isActive) => nativePage(handlers.createTab(url, isActive)),
      createUnseen: () => {
        const page = allPages.create(native.partition)
        page.handlers = { openWindow: () => "Deny" }
        sessions.questions.refuseAll(page)
        return page
      },
      selectTab: (page) => handlers.selectTab(pageOf(page)),
      removeTab: (page) => handlers.removeTab(pageOf(page)),
      createWindow: (urls, movedTab) => {
        const page = handlers.createWindow(urls, movedTab)
        return page && nativePage(page)
      },
      takeFromWindow: (page) => handlers.takeFromWindow(pageOf(page)),
      isShown: handlers.isShown,
      install: (id) => installer.install(id, askToInstall),
      checkForUpdate: (extension) => installer.check(extension),
      approvePermissions: ({ id, name }, manifest) => run(handlers.approvePermissions({ id, name, manifest })),
    },
    profile: handlers.profile,
    sidePanels: { saved: readSidePanels(panels), save: (settings) => saveSidePanels(panels, settings) },
  })
  const installer = new Installer(partition, store, async ({ id, name, manifest, kept }, next) => {
    const permissions = [...(manifest.permissions ?? []), ...kept.values.granted]
    const added = addedRights({ ...manifest, permissions }, next)
    return added === undefined || run(handlers.approvePermissions({ id, name, manifest: added }))
  })
  yield* Effect.addFinalizer(() => Effect.promise(() => all.close(partition)))

  const showMenu = (extension: LoadedExtension, { x, y }: { x: number; y: number }) => {
    const tab = partition.tabs.active
    const own = tab ? partition.apis.menus.shown(extension, { page: tab.page, request: undefined }).map(menuItemOf) : []
    const { options_page: page, options_ui: inner } = extension.manifest
    const path = inner?.page ?? page
    const openOptions = () => path && handlers.createTab(new URL(path, `${extension.origin}/`).href, true)
    handlers.showMenu(
      [
        { _tag: "Header", label: extension.name },
        ...own,
        ...(own.length > 0 ? [{ _tag: "Separator" } as const] : []),
        { _tag: "Action", label: "Options", enabled: path !== undefined, run: openOptions },
      ],
      x,
      y,
    )
  }

  partition.popups.on("opened", ({ extension, popup }) => {
    popup.on("menu", (request) => handlers.showPopupMenu(extension.id, request))
  })

  const update = Effect.promise(() => installer.update())
  const updates = Effect.andThen(Effect.delay(update, UPDATE_FIRST), Effect.forever(Effect.delay(update, UPDATE_EVERY)))

  const scope = yield* Effect.scope
  const ready = Effect.gen(function* () {
    yield* Effect.promise(() => installer.loadAll())
    if (options.borrowedExtensionsPath !== undefined)
      yield* Effect.promise(() => installer.loadAll(options.borrowedExtensionsPath))
    for (const id of options.preinstall)
      yield* Effect.tryPromise(() => installer.install(id)).pipe(
        Effect.catch((cause) => Effect.logWarning("Could not install a preinstalled extension", cause)),
      )
    // What is borrowed is kept up to date by its owner.
    if (options.storage === "Persistent") yield* Effect.forkIn(updates, scope)
  })

  const icons = new Map<string, Uint8Array>()
  const readIcons = async () => {
    for (const extension of partition.all)
      if (!icons.has(extension.id)) {
        const icon = await signOf(extension, ICON_SIZE).catch(() => undefined)
        if (icon) icons.set(extension.id, icon)
      }
  }
  yield* Effect.acquireRelease(
    Effect.sync(() => partition.on("changed", () => void readIcons())),
    (stop) => Effect.sync(stop),
  )

  const extensions: SessionExtensions = {
    provider: (name) => extensionProvider(name, (id) => partition.get(id)?.origin),
    activate: (uiPage, { id, menu, anchor, alignment }) =>
      Effect.try({
        try: () => {
          const extension = partition.get(id)
          if (extension === undefined) throw new Error("The extension is not installed")
          const { view } = pages.nativeOf(uiPage)
          const inWindow = { ...anchor, x: anchor.x + view.bounds.x, y: anchor.y + view.bounds.y }
          if (menu) showMenu(extension, { x: inWindow.x, y: inWindow.y + inWindow.height })
          else
            partition.click(extension, view.host, {
              anchor: inWindow,
              grows: alignment === "bottom right" ? "Right" : "Left",
            })
        },
        catch: (cause) => new ScriptFailed({ cause }),
      }),
    list: () => partition.all.map(({ id, origin, name, version }) => ({ id, origin, name, version })),
    has: (id) => partition.get(id) !== undefined,
    ownerOf: (url) => partition.all.find((extension) => extension.owns(url))?.id,
    icon: (id) => icons.get(id),
    install: (id, { ask = false } = { ask: false }) =>
      Effect.tryPromise({
        try: () => installer.install(id, ask ? askToInstall : undefined),
        catch: (cause) => new ExtensionInstallFailed({ id, cause }),
      }),
    uninstall: (id) => {
      const farewell = partition.get(id)?.kept.values.farewell
      void partition.remove(id).catch((cause: unknown) => console.error("An extension was not removed", cause))
      // Not when its whole profile goes.
      if (farewell && handlers.isShown()) handlers.createTab(farewell, true)
    },
    changes: streamOf<void>((tell) => partition.on("changed", () => tell())),
    tabAdded: (page) => partition.tabs.track(nativePage(page)),
    // The sidebar says so too, and also of tabs that sleep.
    tabSelected: () => {},
    tabRemoved: (page) => partition.tabs.remove(nativePage(page)),
    popups: streamOf((tell) => partition.popups.on("opened", (opened) => tell(actionPopupOf(opened, chromium)))),
    sidePanels: streamOf((tell) => partition.on("sidePanel", tell)),
    menuItems: (page, request) =>
      partition.all.flatMap((extension) =>
        grouped(
          extension,
          partition.apis.menus.shown(extension, { page: nativePage(page), request }).map(menuItemOf),
          icons.get(extension.id),
        ),
      ),
    logs: (id, after) => partition.logs.since(id, after),
  }
  return { extensions, ready }
})
