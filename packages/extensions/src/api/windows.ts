import type { PartitionContext } from "../partition-context.ts"
import { MAIN_WINDOW } from "../tabs.ts"
import type { ApiFunctions, Caller } from "./api.ts"
import { resolveUrl } from "./tabs.ts"

interface GetOptions {
  readonly populate?: boolean
}

interface Wanted {
  readonly url?: string | ReadonlyArray<string>
}

/** All tabs of a profile are in the browser's window, so there is one. */
export const windowsApi = ({ tabs, handlers, isPrivate }: PartitionContext): ApiFunctions => {
  const describe = ({ extension }: Caller, { populate = false }: GetOptions = {}) => {
    const window = tabs.active?.page.view.window ?? tabs.listed[0]?.page.view.window
    const bounds = window?.contentBounds
    return {
      id: MAIN_WINDOW,
      type: "normal",
      state: "normal",
      alwaysOnTop: false,
      focused: window?.isVisible ?? false,
      incognito: isPrivate,
      ...(bounds ? { left: bounds.x, top: bounds.y, width: bounds.width, height: bounds.height } : {}),
      ...(populate ? { tabs: tabs.listed.map((tab) => tabs.describe(tab, extension)) } : {}),
    }
  }
  const check = (id: number) => {
    if (id !== MAIN_WINDOW && id !== -2) throw new Error(`No window with id: ${id}.`)
  }
  return {
    "windows.get": (caller, id: number, options?: GetOptions) => {
      check(id)
      return describe(caller, options)
    },
    "windows.getCurrent": describe,
    "windows.getLastFocused": describe,
    "windows.getAll": (caller, options?: GetOptions) => [describe(caller, options)],
    "windows.create": (caller, { url = [] }: Wanted = {}) => {
      handlers.createWindow([url].flat().map((one) => resolveUrl(caller, one)))
      return describe(caller, { populate: true })
    },
    "windows.update": (caller, id: number, { focused }: { focused?: boolean } = {}) => {
      check(id)
      if (focused) tabs.active?.page.view.window?.show()
      return describe(caller)
    },
    "windows.remove": () => {
      throw new Error("The browser's window stays open.")
    },
  }
}
