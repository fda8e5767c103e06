export type { MenuEntry } from "../shared/host-requests.ts"

import type { MenuContent } from "../shared/host-requests.ts"
import type { NativeWindow } from "../window/window.ts"

/** Opens a menu in a window; gives the id of what was chosen, or nothing. */
export const openMenu = async ({ host }: NativeWindow, menu: MenuContent): Promise<number | undefined> => {
  if (!host || host.isClosed) return undefined
  try {
    return (await host.call("menus.open", menu, { timeout: 0 })) ?? undefined
  } catch (cause) {
    if (!host.isClosed) console.error("A menu could not be shown", cause)
    return undefined
  }
}
