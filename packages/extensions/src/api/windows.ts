import type { NativeWindow } from "@ferrune/platform"
import type { LoadedExtension } from "../loaded-extension.ts"
import type { PartitionContext } from "../partition-context.ts"
import { MAIN_WINDOW } from "../tabs.ts"
import type { ApiFunctions, Caller } from "./api.ts"
import { checkPlace, checkWindow, resolveUrl } from "./tabs.ts"

interface GetOptions {
  readonly populate?: boolean
  readonly windowTypes?: ReadonlyArray<string>
}

interface Wanted {
  readonly url?: string | ReadonlyArray<string>
  readonly tabId?: number
  readonly incognito?: boolean
}

interface Patch {
  readonly focused?: boolean
  readonly state?: "normal" | "minimized" | "maximized" | "fullscreen"
  readonly left?: number
  readonly top?: number
  readonly width?: number
  readonly height?: number
}

const NO_WINDOW = -1

const stateOf = (window: NativeWindow | undefined): string => {
  if (window?.isFullScreen) return "fullscreen"
  if (window?.isMinimized) return "minimized"
  return window?.isMaximized ? "maximized" : "normal"
}

const setState = (window: NativeWindow, state: NonNullable<Patch["state"]>): void => {
  if (state === "minimized") window.minimize()
  else if (window.isMinimized) window.show()
  window.setFullScreen(state === "fullscreen")
  if (state === "normal" || state === "maximized") window.setMaximized(state === "maximized")
}

/** All tabs of a profile are in the browser's window, so there is one. */
export const makeWindows = ({ tabs, handlers, isPrivate, all }: PartitionContext) => {
  /** What each extension got instead of windows of its own. */
  const opened = new WeakMap<LoadedExtension, ReadonlyArray<number>>()
  let known: NativeWindow | undefined
  let following: ReadonlyArray<() => void> = []
  const close = () => following.forEach((stop) => stop())
  /** A profile that isn't shown has no page in the window. */
  const mainWindow = (): NativeWindow | undefined => {
    const found = tabs.active?.page.view.window ?? tabs.listed.find(({ page }) => page?.view.window)?.page?.view.window
    if (found === undefined || found === known) return known
    close()
    known = found
    const tell = (event: string, value: unknown) => {
      for (const extension of all()) extension.tell(event, value)
    }
    following = [
      found.on("focused", () => tell("windows.onFocusChanged", MAIN_WINDOW)),
      found.on("blurred", () => tell("windows.onFocusChanged", NO_WINDOW)),
      found.on("resized", () => tell("windows.onBoundsChanged", describe())),
    ]
    return found
  }

  const describe = () => {
    const window = mainWindow()
    const bounds = window?.contentBounds
    return {
      id: MAIN_WINDOW,
      type: "normal",
      state: stateOf(window),
      alwaysOnTop: false,
      focused: window?.hasFocus ?? false,
      incognito: isPrivate,
      ...(bounds ? { left: bounds.x, top: bounds.y, width: bounds.width, height: bounds.height } : {}),
    }
  }

  const withTabs = ({ extension }: Caller, options?: GetOptions | null) => ({
    ...describe(),
    ...(options?.populate ? { tabs: tabs.listed.map((tab) => tabs.describe(tab, extension)) } : {}),
  })

  const api: ApiFunctions = {
    "windows.get": (caller, id: number, options?: GetOptions) => {
      checkWindow(id)
      return withTabs(caller, options)
    },
    "windows.getCurrent": withTabs,
    "windows.getLastFocused": withTabs,
    "windows.getAll": (caller, options?: GetOptions) =>
      options?.windowTypes?.includes("normal") === false ? [] : [withTabs(caller, options)],
    "windows.create": (caller, { url = [], tabId, incognito = isPrivate }: Wanted = {}) => {
      if (incognito !== isPrivate) throw new Error("Extensions can't open windows of another profile.")
      const moving = typeof tabId === "number" ? tabs.known(tabId) : undefined
      if (moving) checkPlace(tabs, moving)
      const before = new Set(tabs.places.keys())
      const page = handlers.createWindow(
        [url].flat().map((one) => resolveUrl(caller, one)),
        moving?.row?.id,
      )
      if (page && typeof tabId === "number") tabs.keepId(page, tabId)
      const own = [...(page ? [tabs.ofPage(page)] : []), ...tabs.listed.filter(({ row }) => row && !before.has(row.id))]
      const { extension } = caller
      opened.set(extension, [...(opened.get(extension) ?? []), ...own.map(({ id }) => id)])
      return { ...describe(), tabs: own.map((tab) => tabs.describe(tab, extension)) }
    },
    "windows.update": (caller, id: number, { focused, state, left, top, width, height }: Patch = {}) => {
      checkWindow(id)
      const window = mainWindow()
      if (window === undefined) throw new Error(`No window with id: ${id}.`)
      if (state !== undefined) setState(window, state)
      if ([left, top, width, height].some((value) => typeof value === "number")) {
        const { x, y, ...size } = window.contentBounds
        window.setContentBounds({
          x: left ?? x,
          y: top ?? y,
          width: width ?? size.width,
          height: height ?? size.height,
        })
      }
      if (focused) window.show()
      return withTabs(caller)
    },
    "windows.remove": ({ extension }, id: number) => {
      checkWindow(id)
      const own = (opened.get(extension) ?? []).flatMap((tab) => tabs.find(tab) ?? [])
      opened.delete(extension)
      if (own.length === 0) throw new Error("The browser's window stays open.")
      for (const tab of own) tabs.close(tab)
    },
  }
  return { api, refresh: () => void mainWindow(), close }
}
