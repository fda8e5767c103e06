/*
 * Answers the `windows.*` calls from two sources: `window`, which describes and changes the real
 * window, and the extension's own records of which tabs it opened together. `windowOf` settles
 * which ID a call means, `tabsIn` finds the tabs of that window, and `describe` lays the ID and
 * the recorded type over the real window's details.
 */
import { MAIN_WINDOW } from "../extension/window-id.ts"
import type { MainWindow, WindowPatch } from "../gate/main-window.ts"
import type { ApiFunctions, Caller } from "./api.ts"
import { resolveUrl, windowOf } from "./tabs.ts"

/**
 * Without `windowTypes`, `windows.getAll` keeps every window, because only a plain `false` drops
 * one. An empty list drops them all.
 */
interface GetOptions {
  readonly populate?: boolean
  readonly windowTypes?: ReadonlyArray<string>
}

interface Wanted {
  readonly url?: string | ReadonlyArray<string>
  readonly tabId?: number
  readonly incognito?: boolean
  readonly type?: string
}

/** All tabs of a profile are in the browser's window. What an extension opened as windows of its own lies there too. */
export const windowsApi = (isPrivate: boolean, window: Pick<MainWindow, "describe" | "change">): ApiFunctions => {
  // A recorded window gives its tabs in recorded order, leaving out those that `tabs.find` doesn't
  // find. An ID without a record falls through to the listed tabs that belong to the main window.
  const tabsIn = ({ extension, tabs }: Caller, id: number) =>
    extension.windows.get(id)?.tabs.flatMap((tab) => tabs.find(tab) ?? []) ??
    tabs.listed().filter((tab) => extension.windows.of(tab.id) === MAIN_WINDOW)

  const describe = (caller: Caller, id: number, options?: GetOptions | null) => ({
    ...window.describe(),
    id,
    type: caller.extension.windows.get(id)?.type ?? "normal",
    ...(options?.populate ? { tabs: tabsIn(caller, id).map((tab) => tab.tell()) } : {}),
  })

  const getCurrent = (caller: Caller, options?: GetOptions | null) => describe(caller, windowOf(caller), options)

  return {
    "windows.get": (caller, id: number, options?: GetOptions) => describe(caller, windowOf(caller, id), options),
    "windows.getCurrent": getCurrent,
    "windows.getLastFocused": getCurrent,
    "windows.getAll": (caller, options?: GetOptions) =>
      [MAIN_WINDOW, ...caller.extension.windows.ids]
        .map((id) => describe(caller, id, options))
        .filter(({ type }) => options?.windowTypes?.includes(type) !== false),
    "windows.create": (caller, { url = [], tabId, incognito = isPrivate, type }: Wanted = {}) => {
      if (incognito !== isPrivate) throw new Error("Extensions can't open windows of another profile.")
      const urls = [url].flat().map((one) => resolveUrl(caller, one))
      const tabs = caller.tabs.openWindow(urls, typeof tabId === "number" ? tabId : undefined).map(({ id }) => id)
      const isPopup = type === "popup" || type === "panel"
      // If no tab came of the call, no window is recorded and the main one is described instead.
      const id =
        tabs.length > 0 ? caller.extension.windows.add({ type: isPopup ? "popup" : "normal", tabs }) : MAIN_WINDOW
      return describe(caller, id, { populate: true })
    },
    "windows.update": async (caller, wanted: number, patch: WindowPatch = {}) => {
      const id = windowOf(caller, wanted)
      if (id !== MAIN_WINDOW && patch.focused) tabsIn(caller, id)[0]?.select()
      // For a recorded window only the focus is passed on, so the rest of its patch can't alter
      // the window that all of them share.
      await window.change(id === MAIN_WINDOW ? patch : { focused: patch.focused === true })
      return describe(caller, id)
    },
    "windows.remove": (caller, wanted: number) => {
      const id = windowOf(caller, wanted)
      if (id === MAIN_WINDOW) throw new Error("The browser's window stays open.")
      for (const tab of tabsIn(caller, id)) tab.close()
    },
  }
}
