import type { LoadedExtension } from "../extension/loaded-extension.ts"
import type { MainWindow, WindowPatch } from "../gate/main-window.ts"
import type { ApiFunctions, Caller } from "./api.ts"
import { checkWindow, resolveUrl } from "./tabs.ts"

interface GetOptions {
  readonly populate?: boolean
  readonly windowTypes?: ReadonlyArray<string>
}

interface Wanted {
  readonly url?: string | ReadonlyArray<string>
  readonly tabId?: number
  readonly incognito?: boolean
}

/** All tabs of a profile are in the browser's window, so there is one. */
export const windowsApi = (isPrivate: boolean, window: Pick<MainWindow, "describe" | "change">): ApiFunctions => {
  /** What each extension got instead of windows of its own. */
  const opened = new WeakMap<LoadedExtension, ReadonlyArray<number>>()

  const withTabs = ({ tabs }: Caller, options?: GetOptions | null) => ({
    ...window.describe(),
    ...(options?.populate ? { tabs: tabs.listed().map((tab) => tab.tell()) } : {}),
  })

  return {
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
      const { extension, tabs } = caller
      const urls = [url].flat().map((one) => resolveUrl(caller, one))
      const own = tabs.openWindow(urls, typeof tabId === "number" ? tabId : undefined)
      opened.set(extension, [...(opened.get(extension) ?? []), ...own.map(({ id }) => id)])
      return { ...window.describe(), tabs: own.map((tab) => tab.tell()) }
    },
    "windows.update": async (caller, id: number, patch: WindowPatch = {}) => {
      checkWindow(id)
      // What it opened has the browser's id too, also once that is closed: the size may be meant for either.
      const mayBeForOwn = opened.has(caller.extension)
      await window.change(mayBeForOwn ? { focused: patch.focused === true } : patch)
      return withTabs(caller)
    },
    "windows.remove": ({ extension, tabs }, id: number) => {
      checkWindow(id)
      const own = (opened.get(extension) ?? []).flatMap((tab) => tabs.find(tab) ?? [])
      if (opened.has(extension)) opened.set(extension, [])
      if (own.length === 0) throw new Error("The browser's window stays open.")
      for (const tab of own) tab.close()
    },
  }
}
